import type { Database } from 'better-sqlite3-multiple-ciphers';
import type { Changes } from '../record/changes';
import { asFields } from '../record/database';
import { applySchema } from '../record/schema';

/** `type` of a notice. */
const REQUEST_STATE = { waiting: 0, accepted: 3 } as const;

/** Milliseconds after which a request can't be accepted any more. */
const LIFE = 7 * 24 * 60 * 60 * 1000;

export interface FriendRequest {
  senderId: string;
  receiverId: string;
  note: string;
  time: number;
  state: number;
  /** Rises with every change of any request. */
  version: number;
  /** The side that asked has deleted it. */
  deleted: number;
}

/** What each side's copy of a request is: there, deleted by the person, or put away by the client. */
const COPY = { there: 0, deleted: 1, gone: 2 };

const SCHEMA = `
CREATE TABLE IF NOT EXISTS friend_request (
  sender_id TEXT NOT NULL,
  receiver_id TEXT NOT NULL,
  note TEXT NOT NULL,
  time INTEGER NOT NULL,
  state INTEGER NOT NULL DEFAULT 0,
  version INTEGER NOT NULL,
  sender_copy INTEGER NOT NULL DEFAULT 0,
  receiver_copy INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (sender_id, receiver_id)
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS friend_request_receiver ON friend_request (receiver_id);
`;

const COLUMNS: Record<keyof FriendRequest, string> = {
  senderId: 'sender_id',
  receiverId: 'receiver_id',
  note: 'note',
  time: 'time',
  state: 'state',
  version: 'version',
  deleted: 'IIF(sender_id = @userId, sender_copy, receiver_copy)',
};
const SELECT = `SELECT ${asFields(COLUMNS)} FROM friend_request`;

const NEXT_VERSION = '(SELECT COALESCE(MAX(version), 0) + 1 FROM friend_request)';

/** Requests to become friends: the newest one each way between two people. */
export class FriendRequests {
  readonly #database: Database;
  readonly #changes: Changes;

  constructor(database: Database, changes: Changes) {
    applySchema(database, SCHEMA);
    this.#database = database;
    this.#changes = changes;
  }

  add(senderId: string, receiverId: string, note: string): void {
    this.#change(senderId, receiverId, () =>
      this.#database
        .prepare(
          `INSERT OR REPLACE INTO friend_request (sender_id, receiver_id, note, time, version)
           VALUES (?, ?, ?, ?, ${NEXT_VERSION})`,
        )
        .run(senderId, receiverId, note, Date.now()),
    );
  }

  /** Whether there is one that can still be accepted. */
  isWaiting(senderId: string, receiverId: string): boolean {
    return (
      this.#database
        .prepare('SELECT 1 FROM friend_request WHERE sender_id = ? AND receiver_id = ? AND state = ? AND time > ?')
        .get(senderId, receiverId, REQUEST_STATE.waiting, Date.now() - LIFE) !== undefined
    );
  }

  accept(senderId: string, receiverId: string): void {
    this.#change(senderId, receiverId, () =>
      this.#database
        .prepare(
          `UPDATE friend_request SET state = ?, version = ${NEXT_VERSION} WHERE sender_id = ? AND receiver_id = ?`,
        )
        .run(REQUEST_STATE.accepted, senderId, receiverId),
    );
  }

  /** Takes the user's copy away. What the person deleted is told to the person's other clients. */
  remove(userId: string, otherId: string, isSender: boolean, byPerson: boolean): void {
    const [column, ids] = isSender ? ['sender_copy', [userId, otherId]] : ['receiver_copy', [otherId, userId]];
    this.#database
      .prepare(
        `UPDATE friend_request SET ${column} = ?, version = ${NEXT_VERSION} WHERE sender_id = ? AND receiver_id = ?`,
      )
      .run(byPerson ? COPY.deleted : COPY.gone, ...ids);
  }

  /** What changed after `since` on either side of the user. */
  list(userId: string, since: number, limit: number): FriendRequest[] {
    return this.#database
      .prepare<[object], FriendRequest>(
        `${SELECT} WHERE (sender_id = @userId OR receiver_id = @userId)
           AND version > @since AND deleted < ${COPY.gone}
         ORDER BY version LIMIT @limit`,
      )
      .all({ userId, since, limit });
  }

  #change(senderId: string, receiverId: string, work: () => unknown): void {
    this.#changes.run(() => {
      work();
      for (const userId of [senderId, receiverId]) this.#changes.announce('friendRequestsChanged', { userId });
    });
  }
}
