/** Deals with what is pushed, in order: everything that waits at once, while what comes meanwhile waits in turn. */
export class TaskQueue<Item> {
  #waiting: Item[] = [];
  #current: Promise<void> = Promise.resolve();
  #next?: Promise<void>;

  constructor(
    private readonly work: (items: Item[]) => Promise<void>,
    /** Hears of a work that failed; the queue goes on. */
    private readonly failed: (error: unknown) => void,
  ) {}

  get length(): number {
    return this.#waiting.length;
  }

  /** Ends when the item has been dealt with or dropped. */
  push(...items: Item[]): Promise<void> {
    this.#waiting.push(...items);
    this.#next ??= this.#current.then(() => this.#begin());
    return this.#next;
  }

  clear(): void {
    this.#waiting = [];
  }

  async #begin(): Promise<void> {
    this.#current = this.#next!;
    this.#next = undefined;
    const items = this.#waiting;
    this.#waiting = [];
    if (!items.length) return;
    try {
      await this.work(items);
    } catch (error) {
      this.failed(error);
    }
  }
}
