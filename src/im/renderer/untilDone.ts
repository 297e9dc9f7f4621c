import { scopedLogger } from '@/framework/common/logger';
import type { MessageDatabase } from '../common/database';
import { quietly, SignedOut } from './database';

const log = scopedLogger('untilDone', 'imsns');

const FIRST_PAUSE = 2000;
const LONGEST_PAUSE = 60_000;

/**
 * Tasks that need a server's answer, whatever the person looks at meanwhile. What fails is done again after growing pauses,
 * also after a restart, until it succeeds; a newer task of the same key takes its place. The server never has two of a key at
 * once: it could do them in the wrong order.
 */
export class UntilDone<Task> {
  #waiting = new Map<string, Task>();
  /** By key, the try that comes last, until it has ended. */
  #latest = new Map<string, Promise<boolean>>();
  #timer?: ReturnType<typeof setTimeout>;
  #pause = FIRST_PAUSE;
  /** All that wait are being tried just now, one after the other. */
  #isTrying = false;

  constructor(
    /** The tasks that wait are stored under this name. */
    private readonly name: string,
    private readonly database: Pick<MessageDatabase, 'queryVersion' | 'setVersion'>,
    private readonly keyOf: (task: Task) => string,
    /** True once nothing of the task is left. */
    private readonly work: (task: Task) => Promise<boolean>,
  ) {}

  /** Those of all tasks that aren't done, with what the last session has left. */
  async keys(): Promise<string[]> {
    const left = await this.#left();
    return [...left.map(this.keyOf), ...this.#latest.keys(), ...this.#waiting.keys()];
  }

  /** Ends after the first try. */
  async do(task: Task): Promise<void> {
    const waiting = this.#waiting;
    const key = this.keyOf(task);
    const before = waiting.get(key);
    const latest = this.#tryAfter(this.#latest.get(key), task);
    this.#latest.set(key, latest);
    const isDone = await latest;
    // A newer task has taken its place, or the next person is here, whose tasks are others.
    if (this.#latest.get(key) !== latest) return;
    this.#latest.delete(key);
    if (isDone) waiting.delete(key);
    else waiting.set(key, task);
    this.#goOn();
    if (waiting.get(key) !== before) await this.database.setVersion(this.name, JSON.stringify([...waiting.values()]));
  }

  /** Goes on with what the last session has left. */
  async resume(): Promise<void> {
    for (const task of await this.#left()) this.#waiting.set(this.keyOf(task), task);
    await this.#again();
  }

  end(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#pause = FIRST_PAUSE;
    this.#isTrying = false;
    this.#waiting = new Map();
    this.#latest = new Map();
  }

  async #left(): Promise<Task[]> {
    const [stored] = await this.database.queryVersion(this.name);
    return JSON.parse(stored?.version || '[]') as Task[];
  }

  async #tryAfter(earlier: Promise<boolean> | undefined, task: Task): Promise<boolean> {
    const waiting = this.#waiting;
    if (earlier) await earlier;
    return waiting === this.#waiting && this.#try(task);
  }

  async #try(task: Task): Promise<boolean> {
    try {
      return await this.work(task);
    } catch (error) {
      if (error instanceof SignedOut) throw error;
      log.error(`${this.name} must wait:`, error);
      return false;
    }
  }

  #goOn(): void {
    if (!this.#waiting.size) this.#pause = FIRST_PAUSE;
    else if (!this.#isTrying) this.#timer ??= setTimeout(() => void quietly(this.#again()), this.#pause);
  }

  async #again(): Promise<void> {
    if (this.#isTrying) return;
    const waiting = this.#waiting;
    const isOver = () => waiting !== this.#waiting;
    clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#pause = Math.min(this.#pause * 2, LONGEST_PAUSE);
    this.#isTrying = true;
    try {
      for (const [key, task] of [...waiting]) {
        if (!isOver() && waiting.get(key) === task && !this.#latest.has(key)) await this.do(task);
      }
    } finally {
      if (!isOver()) {
        this.#isTrying = false;
        this.#goOn();
      }
    }
  }
}
