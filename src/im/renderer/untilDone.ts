import { scopedLogger } from '@/framework/common/logger';
import type { MessageDatabase } from '../common/database';
import { quietly, SignedOut } from './database';

const log = scopedLogger('untilDone', 'imsns');

const FIRST_PAUSE = 2000;
const LONGEST_PAUSE = 60_000;

/**
 * Tasks that need a server's answer, whatever the person looks at meanwhile. What fails is done again after growing pauses,
 * also after a restart, until it succeeds; a newer task of the same key takes its place.
 */
export class UntilDone<Task> {
  #waiting = new Map<string, Task>();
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

  /** Ends after the first try. */
  async do(task: Task): Promise<void> {
    const waiting = this.#waiting;
    const key = this.keyOf(task);
    const before = waiting.get(key);
    const isDone = await this.#try(task);
    // The next person's tasks are others.
    if (waiting !== this.#waiting) return;
    if (!isDone) waiting.set(key, task);
    else if (waiting.get(key) === before) waiting.delete(key);
    this.#goOn();
    if (waiting.get(key) !== before) await this.database.setVersion(this.name, JSON.stringify([...waiting.values()]));
  }

  /** Goes on with what the last session has left. */
  async resume(): Promise<void> {
    const [stored] = await this.database.queryVersion(this.name);
    for (const task of JSON.parse(stored?.version || '[]') as Task[]) this.#waiting.set(this.keyOf(task), task);
    await this.#again();
  }

  end(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#pause = FIRST_PAUSE;
    this.#isTrying = false;
    this.#waiting = new Map();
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
      for (const task of [...waiting.values()]) if (!isOver()) await this.do(task);
    } finally {
      if (!isOver()) {
        this.#isTrying = false;
        this.#goOn();
      }
    }
  }
}
