import { CourseType } from '@/classroom/common/classroomEnums';
import { CLASS_CODE, RESULT_CODE } from '@/classroom/common/records';
import { hasRefusedWords } from '../clientApi/nickname';
import { Refusal } from '../refusal';
import { listIn, textIn, type Call, type Fields } from './call';
import { isAfter, type Course, type Lesson } from './school';

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;
const LONGEST_NAME = 100;

export type CoursePlan = Pick<Course, 'name' | 'classId' | 'lastDay'>;
export type LessonPlan = Pick<Lesson, 'name' | 'startTime' | 'endTime' | 'isRecorded'>;

const refusal = (description: string) => new Refusal(RESULT_CODE.NOT_ALLOWED, description);

function nameIn(given: Fields): string {
  const name = textIn(given, 'name');
  if (!name.trim() || name.length > LONGEST_NAME || hasRefusedWords(name)) {
    throw new Refusal(RESULT_CODE.NAME_REFUSED, 'The name is refused');
  }
  return name;
}

function timeIn(given: Fields, name: string): number {
  const time = Date.parse(textIn(given, name));
  if (Number.isNaN(time)) throw refusal(`${name} is no time`);
  return time;
}

/** The class for which the course is meant; only who leads a class gives it courses. */
function classIn({ school, userId }: Call, given: Fields): string | null {
  if (Number(given.type) === CourseType.PUBLIC_COURSE) return null;
  const classId = textIn(listIn(given, 'audienceClassList')[0] ?? {}, 'classId');
  const own = school.classes.of(userId).find(({ id }) => id === classId);
  if (!own) throw new Refusal(CLASS_CODE.GONE, 'The class is not there for this user');
  if (own.role === 'student') throw refusal('Somebody else leads this class');
  return classId;
}

/** What a tutor has in mind with a course. */
export function coursePlan(call: Call, given: Fields): CoursePlan {
  const lastDay = timeIn(given, 'endTime');
  if (isAfter({ lastDay })) throw refusal('The course would be over');
  return { name: nameIn(given), classId: classIn(call, given), lastDay };
}

/** The last day still takes lessons. */
export const isWithin = ({ startTime }: Pick<Lesson, 'startTime'>, course: Pick<Course, 'lastDay'>) =>
  !isAfter(course, startTime);

export function lessonPlan(given: Fields, course: Pick<Course, 'lastDay'>): LessonPlan {
  const [startTime, endTime] = [timeIn(given, 'startTime'), timeIn(given, 'endTime')];
  // Clients say the minute; it may have gone by on the way.
  const isInOrder = startTime > Date.now() - MINUTE && startTime < endTime && endTime - startTime <= DAY;
  if (!isInOrder || !isWithin({ startTime }, course)) throw refusal('The lesson does not fit');
  return { name: nameIn(given), startTime, endTime, isRecorded: given.recordPlayback === true };
}
