import type { SharedRecord } from '../../record';
import { applySchema } from '../../record/schema';
import { Classes } from './classes';
import { Complaints } from './complaints';
import { Courses } from './courses';
import { Drafts } from './drafts';
import { Lessons } from './lessons';
import { Recordings } from './recordings';
import { SCHEMA } from './schema';
import { SignIns } from './signIns';
import { Tutors } from './tutors';

export type { SchoolClass } from './classes';
export type { Course } from './courses';
export { isAfter } from './lastDay';
export { isOver, statusOf, type Lesson, type NewLesson } from './lessons';
export type { SignIn } from './signIns';
export { APPROVED, isSuspended, isTrialOver, isUnderReview, TRIAL } from './tutors';

/** Who teaches whom what, and when. Who may do what is for the servers to check. */
export class School {
  readonly tutors: Tutors;
  readonly classes: Classes;
  readonly courses: Courses;
  readonly lessons: Lessons;
  readonly drafts: Drafts;
  readonly signIns: SignIns;
  readonly complaints: Complaints;
  readonly recordings: Recordings;

  constructor({ database, groups }: SharedRecord) {
    applySchema(database, SCHEMA);
    this.tutors = new Tutors(database);
    this.classes = new Classes(database, groups);
    this.courses = new Courses(database, this.classes);
    this.lessons = new Lessons(database);
    this.drafts = new Drafts(database);
    this.signIns = new SignIns(database);
    this.complaints = new Complaints(database);
    this.recordings = new Recordings(database);
  }
}
