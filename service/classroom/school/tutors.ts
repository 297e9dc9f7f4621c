import type { Database } from 'better-sqlite3-multiple-ciphers';
import type { TeacherStatus } from '@/classroom/common/records';

const NEVER_APPLIED: TeacherStatus = { approveStatus: -1, trialStatus: 0, enableStatus: 0 };
export const APPROVED: TeacherStatus = { approveStatus: 1, trialStatus: 0, enableStatus: 1 };

/** How far each account has come on the way to teaching. */
export class Tutors {
  readonly #database: Database;

  constructor(database: Database) {
    this.#database = database;
  }

  get(userId: string): TeacherStatus {
    const status = this.#database
      .prepare<[string], TeacherStatus>(
        `SELECT approve_status AS approveStatus, trial_status AS trialStatus, enable_status AS enableStatus
         FROM tutor WHERE user_id = ?`,
      )
      .get(userId);
    return status ?? NEVER_APPLIED;
  }

  set(userId: string, status: TeacherStatus): void {
    this.#database
      .prepare('REPLACE INTO tutor VALUES (@userId, @approveStatus, @trialStatus, @enableStatus)')
      .run({ ...status, userId });
  }
}
