import type { Database } from 'better-sqlite3-multiple-ciphers';

/** Who has reported which lesson. */
export class Complaints {
  readonly #database: Database;

  constructor(database: Database) {
    this.#database = database;
  }

  has(userId: string, lessonId: string): boolean {
    const found = this.#database.prepare('SELECT 1 FROM complaint WHERE user_id = ? AND lesson_id = ?').get(userId, lessonId);
    return found !== undefined;
  }

  /** When this person has last reported anything; 0 for never. */
  lastTime(userId: string): number {
    return this.#database.prepare<[string], number | null>('SELECT max(time) FROM complaint WHERE user_id = ?').pluck().get(userId) ?? 0;
  }

  add(userId: string, lessonId: string): void {
    this.#database.prepare('INSERT INTO complaint (user_id, lesson_id, time) VALUES (?, ?, ?)').run(userId, lessonId, Date.now());
  }
}
