import type { Database } from 'better-sqlite3-multiple-ciphers';
import type { CourseRole } from '@/classroom/common/records';
import { digits } from '../../digits';
import { asFields, insertInto, updateRow } from '../../record/database';
import type { Classes } from './classes';

export interface Course {
  id: string;
  /** The number by which people find an open course. */
  displayId: string;
  name: string;
  creatorId: string;
  /** None: the course is open to everybody. */
  classId: string | null;
  startTime: number;
  /** The midnight with which the last day begins. */
  lastDay: number;
}

export type NewCourse = Omit<Course, 'id' | 'displayId'>;

const COLUMNS: Record<keyof Course, string> = {
  id: 'id',
  displayId: 'display_id',
  name: 'name',
  creatorId: 'creator_id',
  classId: 'class_id',
  startTime: 'start_time',
  lastDay: 'last_day',
};

const SELECT = `SELECT ${asFields(COLUMNS)} FROM course`;
const INSERT = insertInto('course', { ...COLUMNS, readyMade: 'ready_made' });

/** Ids of those that the user teaches or attends; open ones once they have been in a lesson. */
export const OWN_IDS = `SELECT id FROM course WHERE class_id IS NULL AND creator_id = @userId
  OR class_id IN (SELECT class.id FROM class JOIN member USING (group_id) WHERE user_id = @userId AND gone = 0)
  OR class_id IS NULL AND id IN (SELECT course_id FROM lesson JOIN attendance ON lesson_id = lesson.id WHERE user_id = @userId)`;

export class Courses {
  readonly #database: Database;
  readonly #classes: Classes;

  constructor(database: Database, classes: Classes) {
    this.#database = database;
    this.#classes = classes;
  }

  get(id: string): Course | undefined {
    return this.#database.prepare<[string], Course>(`${SELECT} WHERE id = ?`).get(id);
  }

  /** Newest first. */
  of(userId: string): Course[] {
    return this.#database
      .prepare<{ userId: string }, Course>(`${SELECT} WHERE id IN (${OWN_IDS}) ORDER BY rowid DESC`)
      .all({ userId });
  }

  /** An open course by its number. */
  find(displayId: string): Course | undefined {
    return this.#database
      .prepare<[string], Course>(`${SELECT} WHERE display_id = ? AND class_id IS NULL`)
      .get(displayId);
  }

  ofClass(classId: string): Course[] {
    return this.#database.prepare<[string], Course>(`${SELECT} WHERE class_id = ?`).all(classId);
  }

  countOf(creatorId: string): number {
    return this.#database.prepare<[string], number>('SELECT COUNT(*) FROM course WHERE creator_id = ?').pluck().get(creatorId)!;
  }

  /** The one that is there from the first start on, unless its tutor has deleted it. */
  readyMade(): Course | undefined {
    return this.#database.prepare<[], Course>(`${SELECT} WHERE ready_made = 1`).get();
  }

  create(course: NewCourse, isReadyMade = false): Course {
    const created = { ...course, id: digits(12), displayId: digits(9) };
    this.#database.prepare(INSERT).run({ ...created, readyMade: Number(isReadyMade) });
    return created;
  }

  change(id: string, plan: Omit<NewCourse, 'creatorId' | 'startTime'>): void {
    updateRow(this.#database, 'course', id, COLUMNS, plan);
  }

  /** With its lessons. */
  remove(id: string): void {
    this.#database.prepare('DELETE FROM course WHERE id = ?').run(id);
  }

  /** Whether the user may know of the course and attend it. */
  isFor({ classId }: Course, userId: string): boolean {
    return classId === null || this.#classes.hasMember(classId, userId);
  }

  /** Who made it, and whoever leads its class. */
  tutorIds({ creatorId, classId }: Pick<Course, 'creatorId' | 'classId'>): string[] {
    return [creatorId, ...(classId === null ? [] : this.#classes.tutorIds(classId))];
  }

  roleOf(course: Course, userId: string): CourseRole {
    return this.tutorIds(course).includes(userId) ? 'creator' : 'student';
  }
}
