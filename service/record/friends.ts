import type { Database } from 'better-sqlite3-multiple-ciphers';
import { toAccount, type Account, type AccountRow } from './accounts';
import type { Changes } from './changes';
import { PAGE_SIZE, type Page, type PageRequest } from './page';

export interface Friend {
  account: Account;
  /** The owner's own name for the friend. */
  remark: string;
  /** No friend any more; clients take the entry out. */
  gone: boolean;
}

interface FriendRow {
  friend: { remark: string; gone: number };
  account: AccountRow;
}

const NEXT_VERSION = '(SELECT COALESCE(MAX(version), 0) + 1 FROM friend WHERE owner_id = @owner)';

/** Friendships hold both ways; each side has a list of its own with its own versions. */
export class Friends {
  readonly #database: Database;
  readonly #changes: Changes;
  readonly #are;

  constructor(database: Database, changes: Changes) {
    this.#database = database;
    this.#changes = changes;
    this.#are = database
      .prepare<[string, string], number>('SELECT 1 FROM friend WHERE owner_id = ? AND friend_id = ? AND gone = 0')
      .pluck();
  }

  are(userId: string, otherId: string): boolean {
    return this.#are.get(userId, otherId) !== undefined;
  }

  ids(ownerId: string): string[] {
    return this.#database
      .prepare<[string], string>('SELECT friend_id FROM friend WHERE owner_id = ? AND gone = 0')
      .pluck()
      .all(ownerId);
  }

  /** `otherSites` chooses between the friends on the owner's site and all others; both share the list's versions. */
  list(ownerId: string, request: PageRequest & { otherSites?: boolean }): Page<Friend> {
    const { since = 0, from = 0, limit = PAGE_SIZE, otherSites = false } = request;
    const rows = `FROM friend JOIN account ON account.id = friend_id
      WHERE owner_id = @ownerId AND version > @since
        AND (site(country) = (SELECT site(country) FROM account WHERE id = @ownerId)) = @sameSite`;
    const values = { ownerId, since, from, limit, sameSite: otherSites ? 0 : 1 };
    return {
      version: this.#database
        .prepare<[string], number>('SELECT COALESCE(MAX(version), 0) FROM friend WHERE owner_id = ?')
        .pluck()
        .get(ownerId)!,
      total: this.#database.prepare<[typeof values], number>(`SELECT COUNT(*) ${rows}`).pluck().get(values)!,
      entries: this.#database
        .prepare<[typeof values], FriendRow>(`SELECT * ${rows} ORDER BY entry LIMIT @limit OFFSET @from`)
        .expand()
        .all(values)
        .map(({ friend, account }) => ({
          account: toAccount(account),
          remark: friend.remark,
          gone: friend.gone === 1,
        })),
    };
  }

  join(userId: string, otherId: string): void {
    if (userId === otherId || this.are(userId, otherId)) return;
    const add = this.#database.prepare(
      `INSERT INTO friend (owner_id, friend_id, version) VALUES (@owner, @friend, ${NEXT_VERSION})
       ON CONFLICT (owner_id, friend_id) DO UPDATE SET gone = 0, remark = '', version = excluded.version`,
    );
    this.#bothWays(userId, otherId, (owner, friend) => add.run({ owner, friend }));
  }

  part(userId: string, otherId: string): void {
    if (!this.are(userId, otherId)) return;
    const remove = this.#database.prepare(
      `UPDATE friend SET gone = 1, version = ${NEXT_VERSION} WHERE owner_id = @owner AND friend_id = @friend`,
    );
    this.#bothWays(userId, otherId, (owner, friend) => remove.run({ owner, friend }));
  }

  remark(ownerId: string, friendId: string, remark: string): void {
    this.#changes.run(() => {
      this.#database
        .prepare(
          `UPDATE friend SET remark = @remark, version = ${NEXT_VERSION}
           WHERE owner_id = @owner AND friend_id = @friend AND gone = 0`,
        )
        .run({ owner: ownerId, friend: friendId, remark });
      this.#changes.announce('friendListChanged', { userId: ownerId });
    });
  }

  hasBlocked(ownerId: string, otherId: string): boolean {
    return (
      this.#database
        .prepare('SELECT 1 FROM blocked WHERE owner_id = ? AND blocked_id = ?')
        .get(ownerId, otherId) !== undefined
    );
  }

  block(ownerId: string, otherId: string, blocked: boolean): void {
    this.#changes.run(() => {
      const { changes } = this.#database
        .prepare(
          blocked
            ? 'INSERT OR IGNORE INTO blocked (owner_id, blocked_id) VALUES (?, ?)'
            : 'DELETE FROM blocked WHERE owner_id = ? AND blocked_id = ?',
        )
        .run(ownerId, otherId);
      if (changes) this.#changes.announce('blockListChanged', { userId: ownerId, otherId, blocked });
    });
  }

  #bothWays(userId: string, otherId: string, change: (ownerId: string, friendId: string) => void): void {
    this.#changes.run(() => {
      for (const [ownerId, friendId] of [[userId, otherId], [otherId, userId]] as const) {
        change(ownerId, friendId);
        this.#changes.announce('friendListChanged', { userId: ownerId });
      }
    });
  }
}
