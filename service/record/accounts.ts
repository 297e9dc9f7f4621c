import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';
import type { Database } from 'better-sqlite3-multiple-ciphers';
import { Lines } from '../lines';
import type { Changes } from './changes';
import { nextId, updateRow } from './database';
import { siteOf, type SiteId } from './sites';

export interface Account {
  /** Digits. */
  id: string;
  /** What the person signs in with. */
  name: string;
  nickname: string;
  /** Two letters; empty until somebody has signed in for the first time (`settle`). */
  country: string;
  site: SiteId;
  /** 1 and 2 mark a minor. */
  ageGroup: number;
  banned: boolean;
  readyMade: boolean;
  /** Digits; the first: friend requests need a yes, the fifth: can be found by the account's name. */
  privacyFlags: string;
  /** The person's choice about usage reports, as the client sent it. */
  analytics: string;
}

export interface NewAccount {
  name: string;
  nickname: string;
  /** See `hashPassword`. */
  passwordHash: string;
  country: string;
  readyMade?: boolean;
}

export type AccountChange = Partial<
  Pick<Account, 'nickname' | 'country' | 'ageGroup' | 'banned' | 'privacyFlags' | 'analytics'>
>;

export interface AccountRow {
  id: string;
  name: string;
  nickname: string;
  password: string;
  country: string;
  age_group: number;
  banned: number;
  ready_made: number;
  privacy_flags: string;
  analytics: string;
}

export function toAccount(row: AccountRow): Account {
  return {
    id: row.id,
    name: row.name,
    nickname: row.nickname,
    country: row.country,
    site: siteOf(row.country),
    ageGroup: row.age_group,
    banned: row.banned === 1,
    readyMade: row.ready_made === 1,
    privacyFlags: row.privacy_flags,
    analytics: row.analytics,
  };
}

const COLUMNS: Record<keyof AccountChange, string> = {
  nickname: 'nickname',
  country: 'country',
  ageGroup: 'age_group',
  banned: 'banned',
  privacyFlags: 'privacy_flags',
  analytics: 'analytics',
};

/** Passwords that are tried at a time. Node.js has four threads for that, and for files. */
const MOST_AT_ONCE = 3;
const deriveNow = promisify<string, Buffer, number, Buffer>(scrypt);
const threads = new Lines();
let count = 0;
const derive = (password: string, salt: Buffer, length: number) =>
  threads.take(`${count++ % MOST_AT_ONCE}`, () => deriveNow(password, salt, length));

/** One password of an account after the other, and one of all new accounts: it takes long, and others want to sign in, too. */
const lines = new Lines();
const NEW_ACCOUNTS = '';
/** Passwords of one account that may wait. Whoever tries them all must not keep its owner waiting. */
const MOST_PASSWORDS = 30;

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  const hash = await lines.take(NEW_ACCOUNTS, () => derive(password, salt, 32));
  return `${salt.toString('base64')}:${hash.toString('base64')}`;
}

async function isPassword(password: string, { id, password: stored }: AccountRow): Promise<boolean> {
  const [salt = '', hash = ''] = stored.split(':');
  const expected = Buffer.from(hash, 'base64');
  return timingSafeEqual(await lines.take(id, () => derive(password, Buffer.from(salt, 'base64'), expected.length)), expected);
}

export class Accounts {
  /** Ids of people who have no phone number, which some operations ask for. Everybody has one unless a test says so. */
  readonly withoutPhone = new Set<string>();
  readonly #database: Database;
  readonly #changes: Changes;
  readonly #byId;
  readonly #byName;

  constructor(database: Database, changes: Changes) {
    this.#database = database;
    this.#changes = changes;
    this.#byId = database.prepare<[string], AccountRow>('SELECT * FROM account WHERE id = ?');
    this.#byName = database.prepare<[string], AccountRow>('SELECT * FROM account WHERE name = ?');
  }

  get(id: string): Account | undefined {
    const row = this.#byId.get(id);
    return row && toAccount(row);
  }

  /** By user id or by the name the person signs in with. */
  find(idOrName: string): Account | undefined {
    const row = this.#byId.get(idOrName) ?? this.#byName.get(idOrName);
    return row && toAccount(row);
  }

  readyMade(): Account[] {
    return this.#database
      .prepare<[], AccountRow>('SELECT * FROM account WHERE ready_made = 1 ORDER BY id')
      .all()
      .map(toAccount);
  }

  /** The account if name and password belong together; "busy" while too many passwords are tried for it. */
  async check(name: string, password: string): Promise<Account | 'busy' | undefined> {
    const row = this.#byName.get(name);
    if (row && lines.lengthOf(row.id) >= MOST_PASSWORDS) return 'busy';
    return row && (await isPassword(password, row)) ? toAccount(row) : undefined;
  }

  /** Undefined when the name is taken. */
  add({ name, nickname, passwordHash, country, readyMade = false }: NewAccount): Account | undefined {
    const row = this.#database
      .prepare<[string, string, string, string, string, number], AccountRow>(
        `INSERT INTO account (id, name, nickname, password, country, ready_made) VALUES (?, ?, ?, ?, ?, ?)
         ON CONFLICT (name) DO NOTHING RETURNING *`,
      )
      .get(nextId(this.#database), name, nickname, passwordHash, country, readyMade ? 1 : 0);
    return row && toAccount(row);
  }

  /** Gives those who have no country yet the one where the first person signs in: they are neighbours then. */
  settle(country: string): void {
    this.#changes.run(() => {
      const { changes } = this.#database.prepare("UPDATE account SET country = ? WHERE country = ''").run(country);
      if (changes) this.#changes.announce('settled', { country });
    });
  }

  change(id: string, change: AccountChange): void {
    this.#changes.run(() => {
      const changed = updateRow(this.#database, 'account', id, COLUMNS, change);
      if (!changed.includes('nickname') && !changed.includes('country')) return;
      // Every list that shows this person has changed.
      this.#database
        .prepare(
          `UPDATE friend
           SET version = (SELECT MAX(version) + 1 FROM friend AS same WHERE same.owner_id = friend.owner_id)
           WHERE friend_id = ? AND gone = 0`,
        )
        .run(id);
      this.#database
        .prepare(
          `UPDATE member SET member_version =
             (SELECT MAX(member_version) + 1 FROM member AS same WHERE same.group_id = member.group_id)
           WHERE user_id = ? AND gone = 0`,
        )
        .run(id);
      this.#changes.announce('profileChanged', { userId: id });
    });
  }
}
