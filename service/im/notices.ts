import type { Database } from 'better-sqlite3-multiple-ciphers';
import type { Envelope } from '@/platform/im/common/protocol';
import type { Reader } from './messages';

const NOTICE_CONTENT = 10;

/** What the push channel brings: short records that tell clients what to fetch anew. */
export class Notices {
  readonly #database: Database;

  constructor(database: Database) {
    this.#database = database;
  }

  /** `notice`: a record of notices by their names, or the address of a feature that is to look. */
  add(userId: string, notice: object | string): void {
    this.#database
      .prepare('INSERT OR REPLACE INTO im_notice (user_id, content, time) VALUES (?, ?, ?)')
      .run(userId, typeof notice === 'string' ? notice : JSON.stringify(notice), Date.now());
  }

  next({ userId }: Reader, after: number): Envelope[] {
    return this.#database
      .prepare<[string, number], { seq: number; content: string }>(
        'SELECT seq, content FROM im_notice WHERE user_id = ? AND seq > ? ORDER BY seq LIMIT 100',
      )
      .all(userId, after)
      .map(({ seq, content }) => {
        const uri = content.startsWith('{') ? `sns:/notify?msgContent=${encodeURIComponent(content)}` : content;
        const fields = {
          msgType: 'push',
          contentType: NOTICE_CONTENT,
          content: Buffer.from(JSON.stringify({ uri })).toString('base64'),
        };
        return {
          seq,
          preseq: 0,
          id: `notice-${seq}`,
          time: Date.now(),
          chatType: 'push',
          from: '',
          to: userId,
          body: JSON.stringify({ fields }),
        };
      });
  }

  latest({ userId }: Reader): number {
    return this.#database
      .prepare<[string], number>('SELECT COALESCE(MAX(seq), 0) FROM im_notice WHERE user_id = ?')
      .pluck()
      .get(userId)!;
  }

  /**
   * Where the device left off. One that is new here fetches its lists whole: it needs what has happened since the person signed
   * in there, since the lists may have come before that, and nothing from before.
   */
  fetched({ userId, deviceId, session }: Reader): number {
    return this.#database
      .prepare<[object], number>(
        `SELECT COALESCE(
           (SELECT seq FROM im_notice_fetched WHERE user_id = @userId AND device_id = @deviceId),
           (SELECT MIN(seq) - 1 FROM im_notice JOIN session ON session.id = @session
            WHERE im_notice.user_id = @userId AND time >= MAX(opened, 1)),
           MAX(seq), 0)
         FROM im_notice`,
      )
      .pluck()
      .get({ userId, deviceId, session })!;
  }

  setFetched({ userId, deviceId }: Reader, seq: number): void {
    this.#database
      .prepare('INSERT OR REPLACE INTO im_notice_fetched (user_id, device_id, seq) VALUES (?, ?, ?)')
      .run(userId, deviceId, seq);
  }
}
