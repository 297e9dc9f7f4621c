interface Line {
  last: Promise<unknown>;
  length: number;
}

/** Does one thing of a line after the other. What stands in another line doesn't wait for it. */
export class Lines {
  readonly #lines = new Map<string, Line>();

  /** How much is being done or waits. */
  lengthOf(name: string): number {
    return this.#lines.get(name)?.length ?? 0;
  }

  async take<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
    const line = this.#lines.get(name) ?? { last: Promise.resolve(), length: 0 };
    this.#lines.set(name, line);
    line.length++;
    const done = line.last.then(work);
    line.last = done.catch(() => undefined);
    try {
      return await done;
    } finally {
      if (!--line.length) this.#lines.delete(name);
    }
  }
}
