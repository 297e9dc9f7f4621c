import type { Database } from 'better-sqlite3-multiple-ciphers';
import type { TeacherStatus } from '@/classroom/common/records';

const NEVER_APPLIED: TeacherStatus = { approveStatus: -1, trialStatus: 0, enableStatus: 0 };
const ON_TRIAL: TeacherStatus = { approveStatus: 1, trialStatus: 1, enableStatus: 1 };
const TRIAL_OVER: TeacherStatus = { approveStatus: -1, trialStatus: 1, enableStatus: 0 };
const REFUSED: TeacherStatus = { approveStatus: 0, trialStatus: 0, enableStatus: 0 };
const DISABLED: TeacherStatus = { approveStatus: 1, trialStatus: 0, enableStatus: 0 };
export const APPROVED: TeacherStatus = { approveStatus: 1, trialStatus: 0, enableStatus: 1 };

/** Days, but for `numberLimit`: the most people in a lesson. */
export const TRIAL = { trialDay: 14, numberLimit: 10, dataRetention: 60, assertRetention: 1 };

const DAY = 24 * 60 * 60_000;
/** Milliseconds until somebody has looked through an application. */
const REVIEW = 60_000;

const isOnTrial = (status: TeacherStatus) => status.approveStatus === 1 && status.trialStatus === 1;
export const isUnderReview = ({ approveStatus }: TeacherStatus) => approveStatus === 2;
export const isTrialOver = ({ approveStatus, trialStatus }: TeacherStatus) => approveStatus === TRIAL_OVER.approveStatus && trialStatus === 1;
export const isSuspended = ({ approveStatus, enableStatus }: TeacherStatus) => approveStatus === 1 && enableStatus === 0;

/** How far each account has come on the way to teaching. */
export class Tutors {
  readonly #database: Database;

  constructor(database: Database) {
    this.#database = database;
  }

  get(userId: string): TeacherStatus {
    const row = this.#database
      .prepare<[string], TeacherStatus & { sentAt: number | null }>(
        `SELECT approve_status AS approveStatus, trial_status AS trialStatus, enable_status AS enableStatus, sent_at AS sentAt
         FROM tutor LEFT JOIN application USING (user_id) WHERE user_id = ?`,
      )
      .get(userId);
    if (!row) return NEVER_APPLIED;
    const { sentAt, ...status } = row;
    const age = sentAt === null ? 0 : Date.now() - sentAt;
    if (isUnderReview(status) && age >= REVIEW) return this.set(userId, APPROVED);
    if (isOnTrial(status) && age >= TRIAL.trialDay * DAY) return this.set(userId, TRIAL_OVER);
    return status;
  }

  /** Whether they may teach now, on trial or for good. */
  isActive(userId: string): boolean {
    const { approveStatus, enableStatus } = this.get(userId);
    return approveStatus === 1 && enableStatus === 1;
  }

  set(userId: string, status: TeacherStatus): TeacherStatus {
    this.#database.prepare('DELETE FROM application WHERE user_id = ?').run(userId);
    this.#database
      .prepare('REPLACE INTO tutor VALUES (@userId, @approveStatus, @trialStatus, @enableStatus)')
      .run({ ...status, userId });
    return status;
  }

  /** Two weeks in which they may teach a few people. */
  startTrial(userId: string): void {
    this.#begin(userId, ON_TRIAL);
  }

  /** Until it is decided, a tutor may teach as before. */
  apply(userId: string): void {
    const { trialStatus, enableStatus } = this.get(userId);
    this.#begin(userId, { approveStatus: 2, trialStatus: trialStatus === 1 ? 2 : 0, enableStatus });
  }

  decide(userId: string, isApproved: boolean): void {
    this.set(userId, isApproved ? APPROVED : REFUSED);
  }

  endTrial(userId: string): void {
    this.set(userId, TRIAL_OVER);
  }

  disable(userId: string): void {
    this.set(userId, DISABLED);
  }

  isVerified(userId: string): boolean {
    return this.#database.prepare('SELECT 1 FROM verified_person WHERE user_id = ?').get(userId) !== undefined;
  }

  verify(userId: string): void {
    this.#database.prepare('INSERT OR IGNORE INTO verified_person VALUES (?)').run(userId);
  }

  #begin(userId: string, status: TeacherStatus): void {
    this.set(userId, status);
    this.#database.prepare('INSERT INTO application VALUES (?, ?)').run(userId, Date.now());
  }
}
