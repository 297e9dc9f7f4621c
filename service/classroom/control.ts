import { LESSON_STATUS, type TeacherStatus } from '@/classroom/common/records';
import { findPerson } from '../control/person';
import type { SharedRecord } from '../record';
import { APPROVED, type Course, type Lesson, type NewLesson, type School, type SchoolClass } from './school';

const HOUR = 60 * 60_000;

/** What tests can make of the classroom. */
export class ClassroomControl {
  readonly #record: SharedRecord;
  readonly #school: School;

  constructor(record: SharedRecord, school: School) {
    this.#record = record;
    this.#school = school;
  }

  /** Approved and enabled, unless something else is said. */
  setTutor(person: string, status: Partial<TeacherStatus> = {}): void {
    this.#school.tutors.set(findPerson(this.#record, person).id, { ...APPROVED, ...status });
  }

  /** Of somebody who wants to be a tutor for good. */
  decideApplication(person: string, isApproved = true): void {
    this.#school.tutors.decide(findPerson(this.#record, person).id, isApproved);
  }

  endTrial(person: string): void {
    this.#school.tutors.endTrial(findPerson(this.#record, person).id);
  }

  disableTutor(person: string): void {
    this.#school.tutors.disable(findPerson(this.#record, person).id);
  }

  addClass(creator: string, members: string[] = [], name = 'Class'): SchoolClass {
    const [managerId = '', ...memberIds] = [creator, ...members].map((person) => findPerson(this.#record, person).id);
    return this.#school.classes.create({ name, managerId, memberIds });
  }

  /** For a new class of these students; without any, the course is open to everybody. */
  addCourse(tutor: string, students: string[] = [], change: Partial<Pick<Course, 'name' | 'lastDay'>> = {}): Course {
    const creatorId = findPerson(this.#record, tutor).id;
    const classId = students.length ? this.addClass(tutor, students).id : null;
    return this.#school.courses.create({ name: 'Course', creatorId, classId, startTime: Date.now(), lastDay: Date.now(), ...change });
  }

  /** It begins in an hour and takes one, unless something else is said. */
  addLesson(courseId: string, change: Partial<Omit<NewLesson, 'courseId'>> = {}): Lesson {
    const { startTime = Date.now() + HOUR } = change;
    const lesson = { name: 'Lesson', startTime, endTime: startTime + HOUR, isRecorded: false, ...change };
    return this.#school.lessons.create({ ...lesson, courseId });
  }

  /** As if its tutor had begun it. */
  beginLesson(id: string): void {
    this.#school.lessons.setLiveStatus(id, LESSON_STATUS.IN_PROGRESS);
  }

  /** Because people have reported it. */
  suspendLesson(id: string): void {
    this.#school.lessons.setLiveStatus(id, LESSON_STATUS.SUSPENDED);
  }

  /** The lesson of the ready-made course that is about to begin, or going on. */
  nextLesson(): Lesson {
    const { courses, lessons } = this.#school;
    return lessons.of(courses.readyMade()!.id).at(-1)!;
  }
}
