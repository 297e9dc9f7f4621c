import type { Database } from 'better-sqlite3-multiple-ciphers';
import { digits } from '../../digits';

/** One time at which a tutor has asked who is there. */
export interface SignIn {
  id: string;
  lessonId: string;
  startTime: number;
  /** Lies ahead while it is running. */
  finishTime: number;
  /** Who has answered. */
  userIds: string[];
}

const SELECT = 'SELECT id, lesson_id AS lessonId, start_time AS startTime, finish_time AS finishTime FROM sign_in';

export class SignIns {
  readonly #database: Database;

  constructor(database: Database) {
    this.#database = database;
  }

  /** Oldest first. */
  of(lessonId: string): SignIn[] {
    const rows = this.#database.prepare<[string], Omit<SignIn, 'userIds'>>(`${SELECT} WHERE lesson_id = ? ORDER BY start_time`);
    return rows.all(lessonId).map((row) => this.#withAnswers(row));
  }

  get(id: string): SignIn | undefined {
    const row = this.#database.prepare<[string], Omit<SignIn, 'userIds'>>(`${SELECT} WHERE id = ?`).get(id);
    return row && this.#withAnswers(row);
  }

  /** For so many milliseconds. */
  start(lessonId: string, duration: number): SignIn {
    const startTime = Date.now();
    const signIn = { id: digits(12), lessonId, startTime, finishTime: startTime + duration };
    this.#database
      .prepare('INSERT INTO sign_in (id, lesson_id, start_time, finish_time) VALUES (@id, @lessonId, @startTime, @finishTime)')
      .run(signIn);
    return { ...signIn, userIds: [] };
  }

  finish(id: string): void {
    this.#database.prepare('UPDATE sign_in SET finish_time = ? WHERE id = ?').run(Date.now(), id);
  }

  answer(id: string, userId: string): void {
    this.#database
      .prepare('INSERT OR IGNORE INTO sign_in_answer (sign_in_id, user_id, time) VALUES (?, ?, ?)')
      .run(id, userId, Date.now());
  }

  /** When each has answered, by user id. */
  answerTimes(id: string): Map<string, number> {
    const rows = this.#database.prepare<[string], [string, number]>(
      'SELECT user_id, time FROM sign_in_answer WHERE sign_in_id = ? AND time IS NOT NULL',
    );
    return new Map(rows.raw().all(id) as [string, number][]);
  }

  #withAnswers(row: Omit<SignIn, 'userIds'>): SignIn {
    const answers = this.#database.prepare<[string], string>('SELECT user_id FROM sign_in_answer WHERE sign_in_id = ?').pluck();
    return { ...row, userIds: answers.all(row.id) };
  }
}
