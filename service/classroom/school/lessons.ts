import type { Database } from 'better-sqlite3-multiple-ciphers';
import type { ValueOf } from '@/classroom/common/classroomEnums';
import { LESSON_STATUS } from '@/classroom/common/records';
import { digits } from '../../digits';
import { asFields, insertInto, updateRow } from '../../record/database';
import { OWN_IDS } from './courses';

export interface Lesson {
  id: string;
  courseId: string;
  name: string;
  startTime: number;
  endTime: number;
  isRecorded: boolean;
  /** Of its live room. */
  roomId: string;
  /** As the live room has left it; null before the tutor has begun. */
  liveStatus: LiveStatus | null;
}

type LiveStatus = Exclude<ValueOf<typeof LESSON_STATUS>, typeof LESSON_STATUS.NOT_STARTED>;

export type NewLesson = Omit<Lesson, 'id' | 'roomId' | 'liveStatus'>;

type Row = Omit<Lesson, 'isRecorded'> & { isRecorded: number };

const COLUMNS: Record<keyof Omit<Lesson, 'liveStatus'>, string> = {
  id: 'id',
  courseId: 'course_id',
  name: 'name',
  startTime: 'start_time',
  endTime: 'end_time',
  isRecorded: 'is_recorded',
  roomId: 'room_id',
};

const SELECT = `SELECT ${asFields(COLUMNS)}, status AS liveStatus
  FROM lesson LEFT JOIN lesson_live ON lesson_id = id`;
const INSERT = insertInto('lesson', COLUMNS);

/** As `isOver` finds it out. */
const IS_OVER = `IFNULL(status, IIF(end_time > @now, ${LESSON_STATUS.NOT_STARTED}, ${LESSON_STATUS.ENDED})) >= ${LESSON_STATUS.ENDED}`;

const toLesson = (row: Row): Lesson => ({ ...row, isRecorded: row.isRecorded === 1 });

export function statusOf({ endTime, liveStatus }: Lesson): number {
  return liveStatus ?? (Date.now() < endTime ? LESSON_STATUS.NOT_STARTED : LESSON_STATUS.ENDED);
}

export const isOver = (lesson: Lesson) => statusOf(lesson) >= LESSON_STATUS.ENDED;

export class Lessons {
  readonly #database: Database;

  constructor(database: Database) {
    this.#database = database;
  }

  get(id: string): Lesson | undefined {
    const row = this.#database.prepare<[string], Row>(`${SELECT} WHERE id = ?`).get(id);
    return row && toLesson(row);
  }

  ofRoom(roomId: string): Lesson | undefined {
    const row = this.#database.prepare<[string], Row>(`${SELECT} WHERE room_id = ?`).get(roomId);
    return row && toLesson(row);
  }

  /** In the order of their start. */
  of(courseId: string): Lesson[] {
    const rows = this.#database.prepare<[string], Row>(`${SELECT} WHERE course_id = ? ORDER BY start_time, id`).all(courseId);
    return rows.map(toLesson);
  }

  /** Of all the user's courses, next first: those that begin before `until` and aren't over yet. */
  next(userId: string, until: number, limit: number): Lesson[] {
    return this.#database
      .prepare<object, Row>(
        `${SELECT} WHERE course_id IN (${OWN_IDS}) AND start_time < @until AND NOT ${IS_OVER} ORDER BY start_time, id LIMIT @limit`,
      )
      .all({ userId, until, limit, now: Date.now() })
      .map(toLesson);
  }

  create(lesson: NewLesson): Lesson {
    const created = { ...lesson, id: digits(12), roomId: digits(10), liveStatus: null };
    this.#database.prepare(INSERT).run({ ...created, isRecorded: Number(lesson.isRecorded) });
    return created;
  }

  move(id: string, { startTime, endTime }: Pick<Lesson, 'startTime' | 'endTime'>): void {
    this.#database.prepare('UPDATE lesson SET start_time = ?, end_time = ? WHERE id = ?').run(startTime, endTime, id);
  }

  /** The tutor has begun it, or it has ended. */
  setLiveStatus(id: string, status: LiveStatus): void {
    this.#database.prepare('REPLACE INTO lesson_live (lesson_id, status) VALUES (?, ?)').run(id, status);
    const change =
      status === LESSON_STATUS.IN_PROGRESS
        ? 'INSERT OR IGNORE INTO lesson_held (start_time, lesson_id) VALUES (?, ?)'
        : 'UPDATE lesson_held SET end_time = ? WHERE lesson_id = ?';
    this.#database.prepare(change).run(Date.now(), id);
  }

  /** From when to when it really was, as far as that is known; otherwise as planned. */
  timesOf({ id, startTime, endTime }: Lesson): Pick<Lesson, 'startTime' | 'endTime'> {
    const held = this.#database
      .prepare<[string], { startTime: number; endTime: number | null }>(
        'SELECT start_time AS startTime, end_time AS endTime FROM lesson_held WHERE lesson_id = ?',
      )
      .get(id);
    return { startTime: held?.startTime ?? startTime, endTime: held?.endTime ?? endTime };
  }

  change(id: string, plan: Omit<NewLesson, 'courseId'>): void {
    updateRow(this.#database, 'lesson', id, COLUMNS, plan);
  }

  remove(id: string): void {
    this.#database.prepare('DELETE FROM lesson WHERE id = ?').run(id);
  }

  attend(id: string, userId: string): void {
    this.#database.prepare('INSERT OR IGNORE INTO attendance (lesson_id, user_id) VALUES (?, ?)').run(id, userId);
  }

  /** Whoever has been there, the tutor too. */
  attendees(id: string): string[] {
    return this.#database.prepare<[string], string>('SELECT user_id FROM attendance WHERE lesson_id = ?').pluck().all(id);
  }
}
