import { quietly } from '../database';

interface Waiting {
  id: string;
  work(): Promise<void>;
}

/** Lets so many works go on at a time; the others follow in their order, whatever becomes of those before. */
export class Turns {
  #running = 0;
  #waiting: Waiting[] = [];

  constructor(private readonly limit: number) {}

  /** `atOnce` lets one begin beside the others. */
  add(id: string, work: Waiting['work'], atOnce = false): void {
    if (atOnce || this.#running < this.limit) void this.#run(work);
    else this.#waiting.push({ id, work });
  }

  /** Takes out a work that hasn't begun; false for any other. */
  drop(id: string): boolean {
    const { length } = this.#waiting;
    this.#waiting = this.#waiting.filter((each) => each.id !== id);
    return this.#waiting.length < length;
  }

  clear(): void {
    this.#waiting = [];
  }

  async #run(work: Waiting['work']): Promise<void> {
    this.#running++;
    await quietly(work());
    this.#running--;
    const next = this.#running < this.limit && this.#waiting.shift();
    if (next) void this.#run(next.work);
  }
}
