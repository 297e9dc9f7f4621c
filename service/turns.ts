import { setImmediate as letOthersGo, setTimeout as wait } from 'node:timers/promises';
import { Paces } from './pace';

/** Milliseconds that each person gets of every second, whatever they ask for. Some seconds' worth may be used at once. */
const SHARE = { requests: 200, characters: Infinity, ahead: 10 };
/** Milliseconds that it takes to answer one client that hears of a change and asks what there is now; at most so many count. */
const ASKED = { once: 20, most: 100 };
/** Bytes of a form that count as a millisecond: libraries copy them several times, and that memory has to be cleared, too. */
const READ = 50_000;

/** Milliseconds for which one person is served before others have their turn, over however many connections. */
const LONGEST_TURN = 20;

/** The service does one thing at a time: whoever keeps it busy waits between their requests, so that nobody else has to. */
export class Turns {
  readonly #used = new Paces(SHARE);
  /** By person: after which they have their next turn. */
  readonly #last = new Map<string, Promise<void>>();
  /** By person: milliseconds of the turn that they are having. */
  readonly #now = new Map<string, number>();
  /** Milliseconds that others' clients will need because of what is being done now. */
  #caused = 0;

  /** Somebody's client hears of what is being done, and will ask. That is the doing of who has caused it. */
  tell(): void {
    this.#caused = Math.min(this.#caused + ASKED.once, ASKED.most);
  }

  /** Milliseconds until the person may go on. */
  pauseOf(person: string): number {
    const isTurnOver = (this.#now.get(person) ?? 0) > LONGEST_TURN;
    return Math.max(this.#used.pauseOf(person), Number(isTurnOver));
  }

  /** Ends once the person may send a form of so many bytes, and notes how long it will take to read. */
  admit(person: string, bytes: number): Promise<void> {
    return this.take(person, () => void (this.#caused = bytes / READ));
  }

  /** Does what the person has asked for, and notes how long it takes. */
  use<Result>(person: string, work: () => Result): Result {
    const [began, before] = [performance.now(), process.cpuUsage()];
    this.#caused = 0;
    try {
      return work();
    } finally {
      // On a busy machine most of the time goes to other programs, and some of the processor's to other threads.
      const { user, system } = process.cpuUsage(before);
      const took = performance.now() - began;
      this.#used.count(person, 0, this.#caused + Math.min(took, (user + system) / 1000));
      if (!this.#now.size) setImmediate(() => this.#now.clear());
      this.#now.set(person, (this.#now.get(person) ?? 0) + took);
    }
  }

  /** The same once it is their turn, also where many requests have come at once. */
  async take<Result>(person: string, work: () => Result): Promise<Awaited<Result>> {
    const turn = this.#after(this.#last.get(person), person);
    this.#last.set(person, turn);
    await turn;
    if (this.#last.get(person) === turn) this.#last.delete(person);
    return await this.use(person, work);
  }

  async #after(last: Promise<void> | undefined, person: string): Promise<void> {
    await last;
    await letOthersGo();
    const pause = this.pauseOf(person);
    if (pause) await wait(pause);
  }
}
