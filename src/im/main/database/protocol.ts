import type { DbDelete, DbInsert, DbQuery, DbUpdate, VersionStore } from '../../common/database';

/** What the database thread does on an open database. */
export type Functions = DbInsert & DbDelete & DbQuery & DbUpdate & VersionStore;

/** Everything that the thread is asked for. */
export interface ThreadFunctions extends Functions {
  /** Without a key the database is one in memory. */
  open(path: string, secret?: string): Promise<void>;
  close(): Promise<void>;
}

export interface ThreadCall {
  id: number;
  name: keyof ThreadFunctions;
  args: unknown[];
}

/** An error crosses as its text and code: the copy that threads make of an error object loses the code. */
export type ThreadReply = { id: number } & ({ result: unknown } | { error: { message: string; code?: string } });
