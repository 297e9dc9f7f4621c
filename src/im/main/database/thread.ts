import { dirname, join } from 'node:path';
import { Worker } from 'node:worker_threads';
import type { ThreadCall, ThreadFunctions, ThreadReply } from './protocol';

interface Waiting {
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/** Every program is built into a folder of its own; this thread belongs to the controller's. */
export function builtThread(): Worker {
  return new Worker(join(dirname(process.argv[1]!), '../main/databaseWorker.js'));
}

type Reply<K extends keyof ThreadFunctions> = ReturnType<ThreadFunctions[K]>;

/** The controller's end of the database thread. The thread answers in the order of the calls. */
export class DatabaseThread {
  private readonly waiting = new Map<number, Waiting>();
  private lastId = 0;

  constructor(private readonly worker: Worker, onEnd: () => void) {
    worker.on('message', (reply: ThreadReply) => this.settle(reply));
    const end = (error: Error) => {
      onEnd();
      for (const { reject } of this.waiting.values()) reject(error);
      this.waiting.clear();
    };
    worker.on('error', end);
    worker.on('exit', () => end(new Error('The database thread has ended')));
    worker.unref();
  }

  call<K extends keyof ThreadFunctions>(name: K, ...args: Parameters<ThreadFunctions[K]>): Reply<K> {
    const id = ++this.lastId;
    return new Promise((resolve, reject) => {
      this.waiting.set(id, { resolve, reject });
      // Only a thread that owes an answer keeps the program running.
      this.worker.ref();
      this.worker.postMessage({ id, name, args } satisfies ThreadCall);
    }) as Reply<K>;
  }

  async end(): Promise<void> {
    await this.worker.terminate();
  }

  private settle(reply: ThreadReply): void {
    const waiting = this.waiting.get(reply.id);
    this.waiting.delete(reply.id);
    if (this.waiting.size === 0) this.worker.unref();
    if ('error' in reply) waiting?.reject(Object.assign(new Error(reply.error.message), { code: reply.error.code }));
    else waiting?.resolve(reply.result);
  }
}
