import { TRIAL, type Course, type Lesson, type School } from './school';

export function mayTeach({ courses, tutors }: School, course: Course, userId: string): boolean {
  return courses.isFor(course, userId) && courses.roleOf(course, userId) === 'creator' && tutors.isActive(userId);
}

/** In a lesson of somebody on trial there is room for a few only. */
export function hasRoom({ courses, lessons, tutors }: School, course: Course, lesson: Lesson, userId: string): boolean {
  if (courses.roleOf(course, userId) === 'creator' || tutors.get(course.creatorId).trialStatus !== 1) return true;
  const people = lessons.attendees(lesson.id);
  return people.length < TRIAL.numberLimit || people.includes(userId);
}
