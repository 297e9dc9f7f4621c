import { createHash } from 'node:crypto';
import { CourseType } from '@/classroom/common/classroomEnums';
import { RESULT_CODE, type SectionInfo, type SectionPlan, type SeriesPlan } from '@/classroom/common/records';
import { digits } from '../digits';
import { Refusal } from '../refusal';
import { textIn, type Call, type Fields, type Operations } from './call';
import { describeCourse } from './describe';
import { MOST_COURSES, MOST_LESSONS, mustBeTutor } from './planning';
import { coursePlan, lessonPlan } from './plans';

const SCHOOL = '/edu/edge/ecocs/v1';
const MOST_DRAFTS = 20;
const ID_LENGTH = 12;

const texts = <Name extends string>(given: Fields, names: Name[]) =>
  Object.fromEntries(names.map((name) => [name, textIn(given, name)])) as Record<Name, string>;

/** What belongs to a draft: a copy of a course brings that one's ids and states along. */
function contentOf(call: Call): SeriesPlan & { sectionList: (SectionPlan & Pick<SectionInfo, 'id'>)[] } {
  return {
    ...texts(call.fields, ['name', 'endTime']),
    type: Number(call.text('type')) === CourseType.PUBLIC_COURSE ? CourseType.PUBLIC_COURSE : CourseType.CLASS_COURSE,
    audienceClassList: call.list('audienceClassList').slice(0, 1).map((each) => texts(each, ['classId', 'className'])),
    sectionList: lessonsIn(call).map((lesson) => ({
      ...texts(lesson, ['id', 'name', 'startTime', 'endTime']),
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
  const draft = school.drafts.get(id);
  if (draft?.ownerId !== userId) throw new Refusal(RESULT_CODE.NOT_ALLOWED, 'The user has no such draft');
  return draft;
}

/** Clients know a draft by when they made it until they have its id, which may have been lost on its way to them. */
function idOf(call: Call): string {
  const id = call.text('id');
  if (call.school.drafts.get(id)) return own(call, id).id;
  // One that has been deleted meanwhile, as after a week, begins anew, and only once.
  const name = id || call.text('timestamp');
  if (!name) return digits(ID_LENGTH);
  const hash = createHash('sha256').update(`${call.userId} ${name}`).digest('hex');
  return String(BigInt(`0x${hash}`)).slice(0, ID_LENGTH);
}

/** What students see of it: lessons' ids are the client's own, and a class may have another name by now. */
const planned = (content: object) =>
  JSON.stringify(content, (name, value: unknown) => (name === 'id' || name === 'className' ? undefined : value));

const isPublished = () => new Refusal(RESULT_CODE.NOT_ALLOWED, 'The draft is a course already');

/** Courses that tutors prepare for later. */
export const draftOperations: Operations = {
  [`GET ${SCHOOL}/series/drafts`]: ({ school, userId }) => ({
    data: school.drafts.of(userId).map(({ id, content }) => ({ ...content, id })),
  }),

  [`GET ${SCHOOL}/series/draft/:id`](call) {
    const { id, content } = own(call, call.text('id'));
    return { data: { ...content, id } };
  },

  /** One that is gone already is no failure: the first answer may have been lost. */
  [`DELETE ${SCHOOL}/series/draft/:id`](call) {
    const { drafts } = call.school;
    const id = call.text('id');
    if (!drafts.get(id)) return {};
    if (own(call, id).courseId) throw isPublished();
    drafts.remove(id);
    return {};
  },

  [`PUT ${SCHOOL}/series/draft`](call) {
    const { drafts } = call.school;
    const content = contentOf(call);
    const id = idOf(call);
    const known = drafts.get(id);
    if (known?.courseId) throw isPublished();
    if (!known && drafts.of(call.userId).length >= MOST_DRAFTS) {
      throw new Refusal(RESULT_CODE.LIMIT_REACHED, 'Too many drafts');
    }
    drafts.save({ id, ownerId: call.userId, content, courseId: null });
    return { data: { ...content, id } };
  },

  /** All of it or nothing, and once: what comes again, because the answer was lost, is the same course. */
  [`POST ${SCHOOL}/series/draft/publish`](call) {
    const { school, userId: creatorId, context } = call;
    const { courses, lessons, drafts } = school;
    mustBeTutor(call);
    const content = contentOf(call);
    const id = idOf(call);
    const known = drafts.get(id);
    if (known?.courseId) {
      if (planned(known.content) !== planned(content)) throw isPublished();
      return { data: describeCourse(school, courses.get(known.courseId)!, creatorId) };
    }
    const plan = coursePlan(call, call.fields);
    const lessonPlans = lessonsIn(call).map((lesson) => lessonPlan(lesson, { lastDay: Infinity }));
    if (courses.countOf(creatorId) >= MOST_COURSES) throw new Refusal(RESULT_CODE.LIMIT_REACHED, 'Too many courses');
    return context.record.changes.run(() => {
      const course = courses.create({ ...plan, creatorId, startTime: Date.now() });
      for (const lesson of lessonPlans) lessons.create({ ...lesson, courseId: course.id });
      drafts.save({ id, ownerId: creatorId, content, courseId: course.id });
      return { data: describeCourse(school, course, creatorId) };
    });
  },
};
