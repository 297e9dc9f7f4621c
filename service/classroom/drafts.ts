import { RESULT_CODE } from '@/classroom/common/records';
import { Refusal } from '../refusal';
import { textIn, type Call, type Fields, type Operations } from './call';
import { describeCourse } from './describe';
import { MOST_COURSES, MOST_LESSONS, mustBeTutor } from './planning';
import { coursePlan, lessonPlan } from './plans';

const SCHOOL = '/edu/edge/ecocs/v1';
const MOST_DRAFTS = 20;

const texts = (given: Fields, names: string[]) => Object.fromEntries(names.map((name) => [name, textIn(given, name)]));

/** What belongs to a draft: a copy of a course brings that one's ids and states along. */
function contentOf(call: Call): object {
  return {
    ...texts(call.fields, ['name', 'endTime']),
    type: Number(call.text('type')),
    audienceClassList: call.list('audienceClassList').slice(0, 1).map((each) => texts(each, ['classId', 'className'])),
    sectionList: lessonsIn(call).map((lesson) => ({
      ...texts(lesson, ['name', 'startTime', 'endTime']),
      recordPlayback: lesson.recordPlayback === true,
    })),
  };
}

function lessonsIn(call: Call): Fields[] {
  const lessons = call.list('sectionList');
  if (lessons.length > MOST_LESSONS) throw new Refusal(RESULT_CODE.TOO_MANY_LESSONS, 'Too many lessons');
  return lessons;
}

function own({ school, userId }: Call, id: string) {
  const draft = school.drafts.of(userId).find((each) => each.id === id);
  if (!draft) throw new Refusal(RESULT_CODE.NOT_ALLOWED, 'The user has no such draft');
  return draft;
}

/** Courses that tutors prepare for later. */
export const draftOperations: Operations = {
  [`GET ${SCHOOL}/series/drafts`]: ({ school, userId }) => ({
    data: school.drafts.of(userId).map(({ id, content }) => ({ ...content, id })),
  }),

  [`GET ${SCHOOL}/series/draft/:id`](call) {
    const { id, content } = own(call, call.text('id'));
    return { data: { ...content, id } };
  },

  [`DELETE ${SCHOOL}/series/draft/:id`](call) {
    call.school.drafts.remove(own(call, call.text('id')).id);
    return {};
  },

  [`PUT ${SCHOOL}/series/draft`](call) {
    const { drafts } = call.school;
    const content = contentOf(call);
    const known = call.text('id') ? own(call, call.text('id')).id : undefined;
    if (!known && drafts.of(call.userId).length >= MOST_DRAFTS) {
      throw new Refusal(RESULT_CODE.LIMIT_REACHED, 'Too many drafts');
    }
    return { data: { ...content, id: drafts.save(call.userId, content, known) } };
  },

  /** All of it or nothing. */
  [`POST ${SCHOOL}/series/draft/publish`](call) {
    const { school, userId: creatorId, context } = call;
    const { courses, lessons, drafts } = school;
    mustBeTutor(call);
    const plan = coursePlan(call, call.fields);
    const lessonPlans = lessonsIn(call).map((lesson) => lessonPlan(lesson, { lastDay: Infinity }));
    if (courses.countOf(creatorId) >= MOST_COURSES) throw new Refusal(RESULT_CODE.LIMIT_REACHED, 'Too many courses');
    return context.record.changes.run(() => {
      const course = courses.create({ ...plan, creatorId, startTime: Date.now() });
      for (const lesson of lessonPlans) lessons.create({ ...lesson, courseId: course.id });
      if (call.text('id')) drafts.remove(own(call, call.text('id')).id);
      return { data: describeCourse(school, course, creatorId) };
    });
  },
};
