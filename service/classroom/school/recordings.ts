import { randomUUID } from 'node:crypto';
import type { Database } from 'better-sqlite3-multiple-ciphers';
import { PLAYBACK_STATUS } from '@/classroom/common/records';

export interface Recording {
  lessonId: string;
  /** Can't be guessed. */
  fileId: string;
  /** One of `PLAYBACK_STATUS`; none while the lesson goes on. */
  status: number;
}

const SELECT = 'SELECT lesson_id AS lessonId, file_id AS fileId, status FROM recording';

export class Recordings {
  readonly #database: Database;

  constructor(database: Database) {
    this.#database = database;
  }

  of(lessonId: string): Recording | undefined {
    return this.#database.prepare<[string], Recording>(`${SELECT} WHERE lesson_id = ?`).get(lessonId);
  }

  get all(): Recording[] {
    return this.#database.prepare<[], Recording>(SELECT).all();
  }

  /** The one that has begun before, if there is one. */
  begin(lessonId: string): Recording {
    this.#database
      .prepare('INSERT OR IGNORE INTO recording (lesson_id, file_id, status) VALUES (?, ?, ?)')
      .run(lessonId, randomUUID(), PLAYBACK_STATUS.NONE);
    return this.of(lessonId)!;
  }

  setStatus(lessonId: string, status: number): void {
    this.#database.prepare('UPDATE recording SET status = ? WHERE lesson_id = ?').run(status, lessonId);
  }
}
