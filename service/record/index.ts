import { randomBytes } from 'node:crypto';
import type { Database } from 'better-sqlite3-multiple-ciphers';
import { Accounts, hashPassword, type Account, type NewAccount } from './accounts';
import { Agreements } from './agreements';
import { Changes } from './changes';
import { openDatabase } from './database';
import { Friends } from './friends';
import { GroupRequests } from './groupRequests';
import { Groups } from './groups';
import { Sessions } from './sessions';

export type { Account } from './accounts';
export type { AgreementKey } from './agreements';
export type { MembersChange } from './changes';
export type { GroupRequest } from './groupRequests';
export type { Group, Member } from './groups';
export type { Page, PageRequest } from './page';
export { siteOf } from './sites';
export type { Holder } from './sessions';

type NewPerson = Omit<NewAccount, 'passwordHash'> & { password: string };

/** Everybody's friends from the start. Their password stands on the sign-in page. */
const READY_MADE = [
  { name: 'lena', nickname: 'Lena Brook' },
  { name: 'omar', nickname: 'Omar Fields' },
  { name: 'mei', nickname: 'Mei Rivers' },
];
export const READY_MADE_PASSWORD = 'sunflower';

/**
 * What all servers know together: people, their friends and groups, who is signed in. A change made through one
 * server shows in the others, and `changes` tells them of it.
 */
export class SharedRecord {
  /** For servers with tables of their own, which they create when they start. */
  readonly database: Database;
  readonly changes: Changes;
  readonly accounts: Accounts;
  readonly sessions: Sessions;
  readonly agreements: Agreements;
  readonly friends: Friends;
  readonly groups: Groups;
  readonly groupRequests: GroupRequests;

  private constructor(database: Database) {
    this.database = database;
    this.changes = new Changes(database);
    this.accounts = new Accounts(database, this.changes);
    this.sessions = new Sessions(database, this.changes);
    this.agreements = new Agreements(database);
    this.friends = new Friends(database, this.changes);
    this.groups = new Groups(database, this.changes);
    this.groupRequests = new GroupRequests(database, this.changes, this.accounts, this.groups);
  }

  /** Kept in `folder`, or in memory without one. */
  static async open(folder?: string): Promise<SharedRecord> {
    const record = new SharedRecord(openDatabase(folder));
    for (const person of READY_MADE) {
      if (record.accounts.find(person.name)) continue;
      await record.createAccount({ ...person, password: READY_MADE_PASSWORD, country: '', readyMade: true });
    }
    return record;
  }

  /** A new person, at once a friend of the ready-made ones. Undefined when the name is taken. */
  async createAccount({ password, ...person }: NewPerson): Promise<Account | undefined> {
    const passwordHash = await hashPassword(password);
    return this.changes.run(() => {
      const account = this.accounts.add({ ...person, passwordHash });
      if (account) for (const friend of this.accounts.readyMade()) this.friends.join(account.id, friend.id);
      return account;
    });
  }

  /** A random text that this record keeps under the name, for signing and the like. */
  secret(name: string): string {
    this.database
      .prepare('INSERT OR IGNORE INTO secret (name, value) VALUES (?, ?)')
      .run(name, randomBytes(32).toString('base64url'));
    return this.database.prepare<[string], string>('SELECT value FROM secret WHERE name = ?').pluck().get(name)!;
  }

  close(): void {
    this.database.close();
  }
}
