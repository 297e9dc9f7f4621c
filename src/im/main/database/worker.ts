/** The database thread: the driver is synchronous, and a long query must not stop the controller. */
import { parentPort } from 'node:worker_threads';
import { Connection } from './connection';
import { functions } from './functions';
import type { ThreadCall, ThreadFunctions, ThreadReply } from './protocol';
import type { Statements } from './statements';

let connection: Connection | undefined;

const lifeCycle: Pick<Statements<ThreadFunctions>, 'open' | 'close'> = {
  open(_, path, secret) {
    connection = Connection.open(path, secret);
  },
  close() {
    connection?.close();
    connection = undefined;
  },
};

// The names come from the controller's own list. One type for all their arguments can't be written.
const all = { ...functions, ...lifeCycle } as Record<string, (db?: Connection, ...args: unknown[]) => unknown>;

parentPort?.on('message', ({ id, name, args }: ThreadCall) => {
  parentPort?.postMessage(answer(id, () => {
    if (!connection && name in functions) throw new Error('The message database is closed');
    // On its way from a window an argument that was left out becomes null.
    return all[name]!(connection, ...args.map((arg) => arg ?? undefined));
  }));
});

function answer(id: number, work: () => unknown): ThreadReply {
  try {
    return { id, result: work() };
  } catch (error) {
    const { message, code } = error as Error & { code?: string };
    return { id, error: { message, code } };
  }
}
