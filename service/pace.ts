interface Limits {
  /** In a second. */
  requests: number;
  characters: number;
  /** Seconds by which somebody may be ahead: people send much at once, and then nothing. */
  ahead: number;
}

/** Tells whether people send more to others than their clients can take. All connections of a person share one pace. */
export class Paces {
  /** By person: when what they have sent would be through, in seconds. Nobody who is silent stands here. */
  readonly #ends = new Map<string, number>();

  constructor(private readonly most: Limits) {}

  /** `weight`: as how many requests this one counts. */
  count(person: string, size: number, weight = 1): void {
    const { requests, characters } = this.most;
    const now = process.uptime();
    const end = Math.max(now, this.#ends.get(person) ?? 0) + weight / requests + size / characters;
    for (const [each, past] of this.#ends) if (past < now) this.#ends.delete(each);
    this.#ends.set(person, end);
  }

  /** Milliseconds until the person may go on. */
  pauseOf(person: string): number {
    const end = this.#ends.get(person) ?? 0;
    return Math.max(0, 1000 * (end - this.most.ahead - process.uptime()));
  }
}
