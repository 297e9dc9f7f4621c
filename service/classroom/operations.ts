import { PLAYBACK_STATUS, RESULT_CODE, type SectionEntry } from '@/classroom/common/records';
import { VIDEO_PATH } from '../live/recordings/serve';
import { Refusal } from '../refusal';
import { hasRoom, mayTeach } from './admission';
import { describeToollets } from '../toollets';
import { applicationOperations } from './application';
import type { Call, Operations } from './call';
import { classOperations } from './classes';
import { complaintOperations } from './complaints';
import { describeCourse, describeEntry, describeLesson } from './describe';
import { draftOperations } from './drafts';
import { planningOperations } from './planning';
import { isOver, statusOf } from './school';
import { statisticsOperations } from './statistics';

const SCHOOL = '/edu/edge/ecocs/v1';

/** Minutes before its start from which a lesson can be entered. */
export const EARLY_ENTRY = 10;

function goIn(call: Call, teaches = false): SectionEntry {
  const lesson = call.lesson('sectionId');
  const course = call.course(lesson.courseId);
  if (isOver(lesson) || (teaches && !mayTeach(call.school, course, call.userId))) {
    throw new Refusal(RESULT_CODE.NOT_ALLOWED, 'The lesson is over or not for this user');
  }
  if (!hasRoom(call.school, course, lesson, call.userId)) throw new Refusal(RESULT_CODE.LESSON_FULL, 'The lesson is full');
  call.school.lessons.attend(lesson.id, call.userId);
  return describeEntry(teaches ? call.userId : course.creatorId, lesson);
}

export const operations: Operations = {
  ...applicationOperations,
  ...classOperations,
  ...planningOperations,
  ...draftOperations,
  ...statisticsOperations,
  ...complaintOperations,

  [`POST ${SCHOOL}/common/config/`]: () => ({ earlyEnterMaxTime: EARLY_ENTRY, orgSwitch: 0 }),

  [`GET ${SCHOOL}/teacher`]: ({ school, userId }) => ({ ...school.tutors.get(userId), organizations: [] }),

  [`GET ${SCHOOL}/series/:id`](call) {
    const { school, userId } = call;
    const course = call.course(call.text('id'));
    const data = describeCourse(school, course, userId);
    if (call.text('showSectionDetail') !== '1') return { data };
    const status = Number(call.text('sectionStatus'));
    const lessons = school.lessons.of(course.id).filter((lesson) => !status || statusOf(lesson) === status);
    return { data: { ...data, sectionList: lessons.map((lesson) => describeLesson(school, course, lesson)) } };
  },

  [`GET ${SCHOOL}/section/:id`](call) {
    const lesson = call.lesson('id', RESULT_CODE.COURSE_GONE);
    return { data: describeLesson(call.school, call.course(lesson.courseId), lesson) };
  },

  [`POST ${SCHOOL}/section/playback`](call) {
    const lesson = call.lesson('sectionId');
    call.course(lesson.courseId);
    const recording = call.school.recordings.of(lesson.id);
    if (recording?.status !== PLAYBACK_STATUS.READY || recording.fileId !== call.text('playbackFileId')) return {};
    return { playUrl: `${call.context.addresses.liveUrl}${VIDEO_PATH}/${recording.fileId}` };
  },

  [`GET ${SCHOOL}/liveTools/teacher`]: async ({ context, language }) => ({ toolsList: await describeToollets(context, language) }),

  /** To attend it. */
  [`GET ${SCHOOL}/section/join`]: (call) => goIn(call),

  /** To teach it. */
  [`GET ${SCHOOL}/section/enter`](call) {
    const { approveStatus } = call.school.tutors.get(call.userId);
    if (approveStatus !== 1) throw new Refusal(RESULT_CODE.NOT_APPROVED, 'This user may not teach yet');
    return goIn(call, true);
  },
};
