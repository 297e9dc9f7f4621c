import type { Database } from 'better-sqlite3-multiple-ciphers';
import { applySchema } from '../record/schema';

/**
 * `im_message` keeps what was sent, `im_inbox` whom it is for: who was in a group at the time, the sender's own other
 * devices too. Numbers rise over everything and go with the time of day: clients keep the last one they saw, and a
 * service that has lost its record must not fall behind it. Between two messages there is room for those that a client
 * couldn't send. A recalled message stays, empty, so that its id is known.
 * `im_notice` holds one row for equal notices, at the place of the newest: each only says what to fetch anew. Its numbers
 * only begin at the time of day.
 */
const SCHEMA = `
CREATE TABLE IF NOT EXISTS im_message (
  seq INTEGER PRIMARY KEY AUTOINCREMENT,
  id TEXT NOT NULL,
  sender_id TEXT NOT NULL,
  device_id TEXT NOT NULL,
  chat_type TEXT NOT NULL,
  receiver_id TEXT NOT NULL,
  conversation TEXT NOT NULL,
  preseq INTEGER NOT NULL,
  time INTEGER NOT NULL,
  body TEXT NOT NULL,
  retracts TEXT,
  recalled INTEGER NOT NULL DEFAULT 0,
  UNIQUE (sender_id, id)
);
CREATE INDEX IF NOT EXISTS im_message_conversation ON im_message (conversation, seq);

CREATE TABLE IF NOT EXISTS im_inbox (
  user_id TEXT NOT NULL,
  seq INTEGER NOT NULL,
  conversation_id TEXT NOT NULL,
  PRIMARY KEY (user_id, seq)
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS im_fetched (user_id TEXT PRIMARY KEY, seq INTEGER NOT NULL) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS im_login (
  user_id TEXT NOT NULL,
  module TEXT NOT NULL,
  category TEXT NOT NULL,
  login TEXT NOT NULL,
  sub_category TEXT NOT NULL,
  PRIMARY KEY (user_id, module, category)
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS im_notice (
  seq INTEGER PRIMARY KEY AUTOINCREMENT,
  user_id TEXT NOT NULL,
  content TEXT NOT NULL,
  time INTEGER NOT NULL DEFAULT 0,
  UNIQUE (user_id, content)
);

CREATE TABLE IF NOT EXISTS im_notice_fetched (
  user_id TEXT NOT NULL,
  device_id TEXT NOT NULL,
  seq INTEGER NOT NULL,
  PRIMARY KEY (user_id, device_id)
) WITHOUT ROWID;
`;

export function prepareTables(database: Database): void {
  applySchema(database, SCHEMA);
  database
    .prepare(
      `INSERT INTO sqlite_sequence (name, seq) SELECT 'im_notice', ?
       WHERE NOT EXISTS (SELECT 1 FROM sqlite_sequence WHERE name = 'im_notice')`,
    )
    .run(Date.now());
}
