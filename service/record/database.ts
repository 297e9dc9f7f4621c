import { randomInt } from 'node:crypto';
import { join } from 'node:path';
import Database from 'better-sqlite3-multiple-ciphers';
import { closeFolder } from '@/platform/files/main/closeFolder';
import { applySchema } from './schema';
import { siteOf } from './sites';

/**
 * Ids are digits in text. Rows of `friend` and `member` are marked as gone, never deleted: a list's next version is
 * one above its highest, and a client that was away must still hear who left. `entry` gives the rows of a list a
 * place that no change moves, so that pages fit together while the list changes. `open_team` has the groups that everybody
 * may join who has found them.
 */
const SCHEMA = `
CREATE TABLE IF NOT EXISTS secret (name TEXT PRIMARY KEY, value TEXT NOT NULL);

CREATE TABLE IF NOT EXISTS account (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL UNIQUE COLLATE NOCASE,
  nickname TEXT NOT NULL,
  password TEXT NOT NULL,
  country TEXT NOT NULL,
  age_group INTEGER NOT NULL DEFAULT 0,
  banned INTEGER NOT NULL DEFAULT 0,
  ready_made INTEGER NOT NULL DEFAULT 0,
  privacy_flags TEXT NOT NULL DEFAULT '10001',
  analytics TEXT NOT NULL DEFAULT '1'
);

CREATE TABLE IF NOT EXISTS session (
  id TEXT PRIMARY KEY,
  user_id TEXT NOT NULL REFERENCES account,
  opened INTEGER NOT NULL DEFAULT 0,
  expires INTEGER NOT NULL
);
CREATE INDEX IF NOT EXISTS session_user ON session (user_id);

CREATE TABLE IF NOT EXISTS access_token (
  id TEXT PRIMARY KEY,
  session_id TEXT NOT NULL REFERENCES session ON DELETE CASCADE,
  expires INTEGER NOT NULL
);
CREATE INDEX IF NOT EXISTS access_token_session ON access_token (session_id);

CREATE TABLE IF NOT EXISTS agreement (type INTEGER PRIMARY KEY, version INTEGER NOT NULL);

CREATE TABLE IF NOT EXISTS signature (
  user_id TEXT NOT NULL REFERENCES account,
  type INTEGER NOT NULL,
  branch INTEGER NOT NULL,
  country TEXT NOT NULL,
  language TEXT NOT NULL,
  version INTEGER NOT NULL,
  PRIMARY KEY (user_id, type, branch, country)
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS friend (
  entry INTEGER PRIMARY KEY,
  owner_id TEXT NOT NULL REFERENCES account,
  friend_id TEXT NOT NULL REFERENCES account,
  gone INTEGER NOT NULL DEFAULT 0,
  remark TEXT NOT NULL DEFAULT '',
  version INTEGER NOT NULL,
  UNIQUE (owner_id, friend_id)
);
CREATE INDEX IF NOT EXISTS friend_version ON friend (owner_id, version);
CREATE INDEX IF NOT EXISTS friend_friend ON friend (friend_id);

CREATE TABLE IF NOT EXISTS blocked (
  owner_id TEXT NOT NULL REFERENCES account,
  blocked_id TEXT NOT NULL REFERENCES account,
  PRIMARY KEY (owner_id, blocked_id)
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS team (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  manager_id TEXT NOT NULL REFERENCES account,
  tags INTEGER NOT NULL,
  image_url TEXT NOT NULL,
  attributes TEXT NOT NULL,
  needs_approval INTEGER NOT NULL DEFAULT 0,
  country TEXT NOT NULL,
  created INTEGER NOT NULL,
  dismissed INTEGER NOT NULL DEFAULT 0
);

CREATE TABLE IF NOT EXISTS member (
  entry INTEGER PRIMARY KEY,
  group_id TEXT NOT NULL REFERENCES team,
  user_id TEXT NOT NULL REFERENCES account,
  gone INTEGER NOT NULL DEFAULT 0,
  nickname TEXT NOT NULL DEFAULT '',
  joined INTEGER NOT NULL,
  set_flags TEXT NOT NULL DEFAULT '1000',
  stick_flag INTEGER NOT NULL DEFAULT 0,
  list_version INTEGER NOT NULL,
  member_version INTEGER NOT NULL,
  UNIQUE (group_id, user_id)
);
CREATE INDEX IF NOT EXISTS member_list_version ON member (user_id, list_version);
CREATE INDEX IF NOT EXISTS member_member_version ON member (group_id, member_version);

CREATE TABLE IF NOT EXISTS open_team (group_id TEXT PRIMARY KEY REFERENCES team) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS group_request (
  entry INTEGER PRIMARY KEY,
  group_id TEXT NOT NULL REFERENCES team,
  initiator_id TEXT NOT NULL REFERENCES account,
  user_id TEXT NOT NULL REFERENCES account,
  way INTEGER,
  is_invitation INTEGER NOT NULL,
  note TEXT NOT NULL,
  time INTEGER NOT NULL,
  UNIQUE (group_id, initiator_id, user_id)
);
`;

/** The columns, under their fields' names, for a SELECT. */
export const asFields = (columns: Record<string, string>) =>
  Object.entries(columns).map(([field, column]) => `${column} AS ${field}`).join(', ');

/** Sixteen digits, as large as ids get that every language still counts exactly. */
const LOWEST_ID = 2600086000100001;

/**
 * For a new person or group, at a random distance above the last one. Clients keep chats by these ids, and go on doing so where the
 * service's data has begun anew: whoever got the id there that somebody else had before would open on their chats.
 */
export function nextId(database: Database.Database): string {
  const last = database.prepare<[], number | null>(
    'SELECT MAX(CAST(id AS INTEGER)) FROM (SELECT id FROM account UNION ALL SELECT id FROM team)',
  );
  return String((last.pluck().get() ?? LOWEST_ID) + randomInt(1, 2 ** 32));
}

/** An INSERT of a whole row, whose values have their fields' names. */
export const insertInto = (table: string, columns: Record<string, string>) =>
  `INSERT INTO ${table} (${Object.values(columns).join(', ')}) VALUES (${Object.keys(columns).map((field) => `@${field}`).join(', ')})`;

/** Writes the fields that `change` has to one row and names them. Only fields of `columns` are ever written. */
export function updateRow<Change extends object>(
  database: Database.Database,
  table: 'account' | 'team' | 'course' | 'lesson',
  id: string,
  columns: Record<keyof Change & string, string>,
  change: Change,
): (keyof Change & string)[] {
  const fields = (Object.keys(columns) as (keyof Change & string)[]).filter((field) => change[field] !== undefined);
  if (fields.length) {
    const values = fields.map((field) => (typeof change[field] === 'boolean' ? Number(change[field]) : change[field]));
    const settings = fields.map((field) => `${columns[field]} = ?`).join();
    database.prepare(`UPDATE ${table} SET ${settings} WHERE id = ?`).run(...values, id);
  }
  return fields;
}

/** In the folder, which is made when it is missing and closed to others; in memory without one. */
export function openDatabase(folder?: string): Database.Database {
  if (folder) closeFolder(folder);
  const database = new Database(folder ? join(folder, 'service.db') : ':memory:');
  database.pragma('journal_mode = WAL');
  database.pragma('synchronous = NORMAL');
  database.pragma('foreign_keys = ON');
  database.function('site', { deterministic: true }, (country) => siteOf(String(country)));
  applySchema(database, SCHEMA);
  return database;
}
