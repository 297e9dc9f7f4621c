import { RESULT_CODE, type SectionStatistics } from '@/classroom/common/records';
import { portraitAddress } from '../account/portrait';
import { Refusal } from '../refusal';
import type { Call, Operations } from './call';
import { describeCourse, describeLesson, utc } from './describe';
import { ownCourse } from './planning';
import type { Lesson } from './school';

const SECTION = '/edu/edge/ecocs/v1/section';
/** Milliseconds for which it can be seen who was there. */
const KEPT = 30 * 24 * 60 * 60_000;

const areNamesKept = ({ endTime }: Lesson) => Date.now() < endTime + KEPT;

/** The lesson with the students who were meant to come; only for its tutor, and not for ever. */
function attendance(call: Call, id: string): { lesson: Lesson; students: string[] } {
  const lesson = call.lesson(id);
  const { classId } = ownCourse(call, lesson.courseId);
  if (!areNamesKept(lesson)) throw new Refusal(RESULT_CODE.NOT_ALLOWED, 'Only the numbers are left');
  return { lesson, students: classId ? call.school.classes.studentIds(classId) : [] };
}

/** Those of the students who are among the others, or with `status` 0 those who aren't. */
function members(call: Call, students: string[], others: string[]) {
  const wanted = call.text('status') === '1';
  const ids = students.filter((id) => others.includes(id) === wanted);
  return ids.map((id) => ({
    avatar: portraitAddress(call.context, id),
    nickName: call.context.record.accounts.get(id)?.nickname ?? '',
  }));
}

const countIn = (students: string[], others: string[]) => students.filter((id) => others.includes(id)).length;

/** Who came to a lesson, and who answered there. */
export const statisticsOperations: Operations = {
  [`GET ${SECTION}/:id/record`](call): SectionStatistics {
    const { school, userId, context } = call;
    const lesson = call.lesson('id');
    const course = call.course(lesson.courseId);
    const { name, viewerCount } = describeLesson(school, course, lesson);
    const { startTime, endTime } = school.lessons.timesOf(lesson);
    const { type, role } = describeCourse(school, course, userId);
    const rounds = school.signIns.of(lesson.id);
    return {
      ...{ type, role, name, viewerCount },
      startTime: utc(startTime),
      endTime: utc(endTime),
      nickname: context.record.accounts.get(course.creatorId)?.nickname ?? '',
      signinCount: rounds.length ? new Set(rounds.flatMap(({ userIds }) => userIds)).size : -1,
      recordStatus: areNamesKept(lesson) ? 0 : 1,
    };
  },

  [`GET ${SECTION}/:id/record/live`](call) {
    const { lesson, students } = attendance(call, 'id');
    const viewers = call.school.lessons.attendees(lesson.id);
    return { members: members(call, students, viewers), viewerCount: countIn(students, viewers), totalCount: students.length };
  },

  [`GET ${SECTION}/:id/record/signin`](call) {
    const { lesson, students } = attendance(call, 'id');
    const records = call.school.signIns.of(lesson.id).map(({ id, startTime, finishTime, userIds }) => ({
      signinId: id,
      startTime: new Date(startTime).toISOString(),
      finishTime: new Date(finishTime).toISOString(),
      duration: Math.round((finishTime - startTime) / 1000),
      signinCount: countIn(students, userIds),
      totalCount: students.length,
    }));
    return { records };
  },

  [`GET ${SECTION}/record/signin/:signinId`](call) {
    const { lesson, students } = attendance(call, 'sectionId');
    const round = call.school.signIns.of(lesson.id).find(({ id }) => id === call.text('signinId'));
    const userIds = round?.userIds ?? [];
    return { members: members(call, students, userIds), signinCount: countIn(students, userIds), totalCount: students.length };
  },
};
