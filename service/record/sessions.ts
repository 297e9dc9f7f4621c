import { createHash, randomBytes } from 'node:crypto';
import type { Database } from 'better-sqlite3-multiple-ciphers';
import type { Changes } from './changes';

const SESSION_LIFE = 30 * 24 * 60 * 60 * 1000;
const TOKEN_LIFE = 60 * 60 * 1000;
const CODE_LIFE = 5 * 60 * 1000;

/** The holder of a valid session or token. `session` names the session without being its secret. */
export interface Holder {
  userId: string;
  session: string;
}

const secret = () => randomBytes(32).toString('base64url');
/** Only hashes are kept: who reads the database can't sign in with what it finds. */
const hash = (text: string) => createHash('sha256').update(text).digest('base64url');

/** A session ends when it is ended or nobody has used it for thirty days; its access tokens last an hour, several at a time. */
export class Sessions {
  readonly #database: Database;
  readonly #changes: Changes;
  readonly #codes = new Map<string, { userId: string; expires: number }>();

  constructor(database: Database, changes: Changes) {
    this.#database = database;
    this.#changes = changes;
  }

  /** A new session's id, which is its secret. */
  open(userId: string): string {
    const id = secret();
    const now = Date.now();
    this.#database
      .prepare('INSERT INTO session (id, user_id, opened, expires) VALUES (?, ?, ?, ?)')
      .run(hash(id), userId, now, now + SESSION_LIFE);
    return id;
  }

  holder(sessionId: string): Holder | undefined {
    return this.#database
      .prepare<[string, number], Holder>('SELECT user_id AS userId, id AS session FROM session WHERE id = ? AND expires > ?')
      .get(hash(sessionId), Date.now());
  }

  issueToken({ session }: Holder): string {
    const token = secret();
    const now = Date.now();
    for (const table of ['access_token', 'session']) this.#database.prepare(`DELETE FROM ${table} WHERE expires <= ?`).run(now);
    this.#database.prepare('UPDATE session SET expires = ? WHERE id = ?').run(now + SESSION_LIFE, session);
    this.#database
      .prepare('INSERT INTO access_token (id, session_id, expires) VALUES (?, ?, ?)')
      .run(hash(token), session, now + TOKEN_LIFE);
    return token;
  }

  /** Undefined for an unknown or expired token. */
  tokenHolder(accessToken: string): Holder | undefined {
    return this.#database
      .prepare<[string, number], Holder>(
        `SELECT session.user_id AS userId, session.id AS session
         FROM access_token JOIN session ON session.id = session_id WHERE access_token.id = ? AND access_token.expires > ?`,
      )
      .get(hash(accessToken), Date.now());
  }

  end({ userId, session }: Holder): void {
    this.#changes.run(() => {
      this.#database.prepare('DELETE FROM session WHERE id = ?').run(session);
      this.#changes.announce('sessionEnded', { userId, session });
    });
  }

  endAll(userId: string): void {
    const sessions = this.#database.prepare<[string], string>('SELECT id FROM session WHERE user_id = ?').pluck();
    this.#changes.run(() => {
      for (const session of sessions.all(userId)) this.end({ userId, session });
    });
  }

  expireTokens(userId: string): void {
    this.#database
      .prepare('UPDATE access_token SET expires = 0 WHERE session_id IN (SELECT id FROM session WHERE user_id = ?)')
      .run(userId);
  }

  /** An authorisation code, good for one sign-in within five minutes. */
  issueCode(userId: string): string {
    for (const [code, { expires }] of this.#codes) if (expires <= Date.now()) this.#codes.delete(code);
    const code = secret();
    this.#codes.set(code, { userId, expires: Date.now() + CODE_LIFE });
    return code;
  }

  redeemCode(code: string): string | undefined {
    const entry = this.#codes.get(code);
    this.#codes.delete(code);
    return entry && entry.expires > Date.now() ? entry.userId : undefined;
  }
}
