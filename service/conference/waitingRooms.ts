import type { Database } from 'better-sqlite3-multiple-ciphers';
import type { WaitingUser } from '@/platform/media/common/meetings';
import { applySchema } from '../record/schema';

/** What hosts have said of their guests. */
const SCHEMA = `
CREATE TABLE IF NOT EXISTS conference_guest (
  conference_id TEXT NOT NULL REFERENCES conference,
  user_id TEXT NOT NULL REFERENCES account,
  admitted INTEGER NOT NULL,
  PRIMARY KEY (conference_id, user_id)
);
`;

/** Milliseconds after which somebody who doesn't ask any more has gone. */
const PATIENCE = 5_000;

interface Guest {
  user: WaitingUser;
  timer: NodeJS.Timeout;
}

/** Guests who stand before a meeting until its host lets them in. */
export class WaitingRooms {
  readonly #database: Database;
  readonly #changed: (conferenceId: string) => void;
  readonly #guests = new Map<string, Map<string, Guest>>();

  /** `changed` is told whenever somebody has come or gone. */
  constructor(database: Database, changed: (conferenceId: string) => void) {
    this.#database = database;
    this.#changed = changed;
    applySchema(database, SCHEMA);
  }

  /** In the order of their coming. */
  list(conferenceId: string): WaitingUser[] {
    return [...(this.#guests.get(conferenceId)?.values() ?? [])].map(({ user }) => user);
  }

  /** The guest is there for a while, once with however many devices. */
  keep(conferenceId: string, user: WaitingUser): void {
    const guests = this.#guests.get(conferenceId) ?? new Map<string, Guest>();
    this.#guests.set(conferenceId, guests);
    const known = guests.get(user.userId);
    if (known) {
      known.timer.refresh();
      return;
    }
    const timer = setTimeout(() => this.remove(conferenceId, user.userId), PATIENCE);
    guests.set(user.userId, { user, timer });
    this.#changed(conferenceId);
  }

  remove(conferenceId: string, ...userIds: string[]): void {
    const guests = this.#guests.get(conferenceId);
    const gone = userIds.filter((id) => guests?.has(id));
    if (!guests || !gone.length) return;
    for (const id of gone) {
      clearTimeout(guests.get(id)!.timer);
      guests.delete(id);
    }
    if (!guests.size) this.#guests.delete(conferenceId);
    this.#changed(conferenceId);
  }

  /** True: let in, false: refused; nothing while the host hasn't said. */
  verdict(conferenceId: string, userId: string): boolean | undefined {
    const admitted = this.#database
      .prepare<[string, string], number>('SELECT admitted FROM conference_guest WHERE conference_id = ? AND user_id = ?')
      .pluck()
      .get(conferenceId, userId);
    return admitted === undefined ? undefined : admitted === 1;
  }

  /** Concerns those only who are waiting. */
  decide(conferenceId: string, userIds: string[], isAdmitted: boolean): void {
    const waiting = this.list(conferenceId).filter(({ userId }) => userIds.includes(userId));
    const note = this.#database.prepare('INSERT OR REPLACE INTO conference_guest (conference_id, user_id, admitted) VALUES (?, ?, ?)');
    for (const { userId } of waiting) note.run(conferenceId, userId, isAdmitted ? 1 : 0);
    this.remove(conferenceId, ...waiting.map(({ userId }) => userId));
  }

  stop(): void {
    for (const guests of this.#guests.values()) for (const { timer } of guests.values()) clearTimeout(timer);
    this.#guests.clear();
  }
}
