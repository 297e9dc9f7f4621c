import { LESSON_STATUS } from '@/classroom/common/records';
import { statusOf, TRIAL, type Course, type Lesson, type School } from './school';

export function mayTeach({ tutors }: School, { creatorId }: Course, userId: string): boolean {
  const { approveStatus, enableStatus } = tutors.get(userId);
  return creatorId === userId && approveStatus === 1 && enableStatus === 1;
}

export const isOver = (lesson: Lesson) => statusOf(lesson) === LESSON_STATUS.ENDED;

/** In a lesson of somebody on trial there is room for a few only. */
export function hasRoom({ lessons, tutors }: School, { creatorId }: Course, lesson: Lesson, userId: string): boolean {
  if (creatorId === userId || tutors.get(creatorId).trialStatus !== 1) return true;
  const people = lessons.attendees(lesson.id);
  return people.length < TRIAL.numberLimit || people.includes(userId);
}
