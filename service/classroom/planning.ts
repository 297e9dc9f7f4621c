import { CLASS_CODE, LESSON_STATUS, RESULT_CODE } from '@/classroom/common/records';
import { nameSearch } from '@/common/nameSearch';
import { onlyOnce } from '../onlyOnce';
import { Refusal } from '../refusal';
import type { Call, Operations } from './call';
import { describeCourse, describeLesson } from './describe';
import { coursePlan, isWithin, lessonPlan } from './plans';
import { isSuspended, isTrialOver, isUnderReview, statusOf, type Course, type Lesson, type School } from './school';

const SCHOOL = '/edu/edge/ecocs/v1';
export const MOST_COURSES = 1000;
export const MOST_LESSONS = 100;
const PAGE_SIZE = 20;

/** `showStatus` of a list of courses. */
const SHOWN = { OTHERS: 1, TODAY: 2, OVER: 3 };

/** `code` is for whoever has never been accepted as a tutor. */
export function mustBeTutor({ school: { tutors }, userId }: Call, code: number = RESULT_CODE.NOT_APPROVED): void {
  if (tutors.isActive(userId)) return;
  const status = tutors.get(userId);
  if (isUnderReview(status)) throw new Refusal(CLASS_CODE.UNDER_REVIEW, 'The application of this user is not decided yet');
  if (isTrialOver(status)) throw new Refusal(CLASS_CODE.TRIAL_OVER, 'The trial of this user is over');
  if (isSuspended(status)) throw new Refusal(RESULT_CODE.TUTOR_INACTIVE, 'This user may not teach any more');
  throw new Refusal(code, 'This user is no tutor');
}

/** Only its tutors change a course, and see who has been there. */
export function ownCourse(call: Call, courseId: string): Course {
  const course = call.course(courseId);
  if (call.school.courses.roleOf(course, call.userId) !== 'creator') throw new Refusal(RESULT_CODE.NOT_ALLOWED, 'Somebody else teaches this course');
  return course;
}

export const isLive = (lesson: Lesson) => statusOf(lesson) === LESSON_STATUS.IN_PROGRESS;

function shownAs(school: School, course: Course, userId: string): number {
  if (describeCourse(school, course, userId).status === LESSON_STATUS.ENDED) return SHOWN.OVER;
  const today = new Date().toDateString();
  const isToday = school.lessons.of(course.id).some(({ startTime }) => new Date(startTime).toDateString() === today);
  return isToday ? SHOWN.TODAY : SHOWN.OTHERS;
}

const lessonAnswer = ({ school }: Call, course: Course, id: string) => ({
  data: describeLesson(school, course, school.lessons.get(id)!),
});

/** Courses and lessons as their tutors plan them. */
export const planningOperations: Operations = {
  [`GET ${SCHOOL}/seriesList`](call) {
    const { school, userId } = call;
    const [query, classId, status] = [call.text('query').trim(), call.text('classId'), Number(call.text('showStatus'))];
    const isFound = nameSearch(query);
    const found = school.courses
      .of(userId)
      .filter((course) => !classId || course.classId === classId)
      .filter(({ name, displayId }) => displayId === query || isFound(name))
      .filter((course) => !status || shownAs(school, course, userId) === status);
    const size = Number(call.text('pageSize')) || PAGE_SIZE;
    const start = Number(call.text('pageIndex')) * size;
    const data = found.slice(start, start + size).map((course) => describeCourse(school, course, userId));
    return { data, totalCount: found.length };
  },

  [`GET ${SCHOOL}/series/by_display/:number`](call) {
    const course = call.school.courses.find(call.text('number'));
    if (!course) throw new Refusal(RESULT_CODE.COURSE_GONE, 'No open course has this number');
    return { data: describeCourse(call.school, course, call.userId) };
  },

  [`POST ${SCHOOL}/series`]: onlyOnce((call) => {
    const { school, userId: creatorId } = call;
    mustBeTutor(call);
    const plan = coursePlan(call, call.fields);
    if (school.courses.countOf(creatorId) >= MOST_COURSES) throw new Refusal(RESULT_CODE.LIMIT_REACHED, 'Too many courses');
    const course = school.courses.create({ ...plan, creatorId, startTime: Date.now() });
    return { data: describeCourse(school, course, creatorId) };
  }),

  [`PUT ${SCHOOL}/series/:id`](call) {
    const { school, userId } = call;
    mustBeTutor(call);
    const { id, lastDay } = ownCourse(call, call.text('id'));
    const plan = coursePlan(call, call.fields);
    // A draft may have been published with lessons after its end.
    if (plan.lastDay !== lastDay && !school.lessons.of(id).every((lesson) => isWithin(lesson, plan))) {
      throw new Refusal(RESULT_CODE.NOT_ALLOWED, 'Some lesson is later than the end');
    }
    school.courses.change(id, plan);
    return { data: describeCourse(school, school.courses.get(id)!, userId) };
  },

  [`DELETE ${SCHOOL}/series/:id`](call) {
    const { id } = ownCourse(call, call.text('id'));
    if (call.school.lessons.of(id).some(isLive)) throw new Refusal(RESULT_CODE.COURSE_LIVE, 'A lesson is going on');
    call.school.courses.remove(id);
    return {};
  },

  [`POST ${SCHOOL}/section`]: onlyOnce((call) => {
    const { lessons } = call.school;
    mustBeTutor(call);
    const course = ownCourse(call, call.text('seriesId'));
    const plan = lessonPlan(call.fields, course);
    if (lessons.of(course.id).length >= MOST_LESSONS) throw new Refusal(RESULT_CODE.LIMIT_REACHED, 'Too many lessons');
    return lessonAnswer(call, course, lessons.create({ ...plan, courseId: course.id }).id);
  }),

  [`PUT ${SCHOOL}/section/:id`](call) {
    mustBeTutor(call);
    const lesson = call.lesson('id', RESULT_CODE.COURSE_GONE);
    const course = ownCourse(call, lesson.courseId);
    if (statusOf(lesson) !== LESSON_STATUS.NOT_STARTED) throw new Refusal(RESULT_CODE.NOT_ALLOWED, 'The lesson has begun');
    call.school.lessons.change(lesson.id, lessonPlan(call.fields, course));
    return lessonAnswer(call, course, lesson.id);
  },

  [`DELETE ${SCHOOL}/section/:id`](call) {
    const lesson = call.lesson('id', RESULT_CODE.COURSE_GONE);
    ownCourse(call, lesson.courseId);
    if (isLive(lesson)) throw new Refusal(RESULT_CODE.COURSE_LIVE, 'The lesson is going on');
    call.school.lessons.remove(lesson.id);
    return {};
  },
};
