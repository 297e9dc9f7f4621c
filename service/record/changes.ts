import { EventEmitter } from 'node:events';
import type { Database } from 'better-sqlite3-multiple-ciphers';
import type { GroupChange } from './groups';

/** What happened to a group's members. `operatorId` did it, `userIds` it was done to. */
export interface MembersChange {
  groupId: string;
  /** Somebody who comes in was brought by a member ("added"), also with the manager's consent ("approved"), or came alone. */
  kind: 'created' | 'added' | 'approved' | 'scanned' | 'found' | 'removed' | 'left' | 'dismissed';
  operatorId: string;
  userIds: string[];
  /** Who brought somebody whom the manager has approved. */
  inviterId?: string;
}

/** The changes that other servers pass on to the clients. A list's owner is the user whose client keeps a copy. */
export interface RecordEvents {
  friendListChanged: [{ userId: string }];
  /** Requests to become friends, sent or received. */
  friendRequestsChanged: [{ userId: string }];
  groupListChanged: [{ userId: string }];
  /** Somebody waits for the user's yes: to come into a group, or to let others in. */
  groupRequested: [{ userId: string }];
  blockListChanged: [{ userId: string; otherId: string; blocked: boolean }];
  /** The ready-made people have got their country. */
  settled: [{ country: string }];
  /** Nickname or country. */
  profileChanged: [{ userId: string }];
  /** Name, manager, picture or settings of the group; `changed` names the fields. */
  groupChanged: [{ groupId: string; operatorId: string; changed: (keyof GroupChange)[] }];
  membersChanged: [MembersChange];
  /** The notice beside a group's chat, or its votes. */
  teamServicesChanged: [{ groupId: string }];
  /** By a client that isn't connected. */
  textWritten: [{ senderId: string; receiverId: string; body: string }];
  /** Signed out, revoked or banned: connections that were opened with its tokens end. */
  sessionEnded: [{ userId: string; session: string }];
}

/** Runs changes whole or not at all and announces them once they are written. */
export class Changes extends EventEmitter<RecordEvents> {
  readonly #database: Database;
  #waiting: (() => void)[] | undefined;

  constructor(database: Database) {
    super();
    this.#database = database;
  }

  /** A change inside another one belongs to it. */
  run<T>(work: () => T): T {
    if (this.#waiting) return work();
    const announcements: (() => void)[] = [];
    this.#waiting = announcements;
    let result: T;
    try {
      result = this.#database.transaction(work)();
    } finally {
      this.#waiting = undefined;
    }
    for (const announce of announcements) announce();
    return result;
  }

  /** Only inside `run`. */
  announce<Name extends keyof RecordEvents>(name: Name, event: RecordEvents[Name][0]): void {
    if (!this.#waiting) throw new Error(`"${name}" was announced outside a change`);
    // The listener type of a generic name can't be worked out by the compiler.
    this.#waiting.push(() => (this as EventEmitter).emit(name, event));
  }
}
