import type { SharedRecord } from '../../record';
import type { School } from './index';
import { isOver } from './lessons';
import { APPROVED } from './tutors';

const MINUTE = 60_000;
const STEP = 5 * MINUTE;
const LENGTH = 45 * MINUTE;

/** The first of the ready-made people teaches the others. Only once they have a country: their group takes it over. */
export function openSchool({ accounts, changes }: SharedRecord, school: School): void {
  const [tutor, ...students] = accounts.readyMade();
  if (!tutor) return;
  changes.run(() => {
    school.tutors.set(tutor.id, APPROVED);
    const memberIds = students.map(({ id }) => id);
    const group = { name: 'Drawing class', managerId: tutor.id, memberIds, isQuiet: true };
    const { id: classId } = school.classes.create(group);
    const today = new Date().setHours(0, 0, 0, 0);
    const lastDay = new Date(today).setFullYear(new Date().getFullYear() + 1);
    school.courses.create({ name: 'Drawing', creatorId: tutor.id, classId, startTime: today, lastDay }, true);
  });
  holdNextLesson(school);
}

/** The ready-made course always has a lesson that is about to begin. It waits until somebody comes. */
export function holdNextLesson({ courses, lessons }: School): void {
  const course = courses.readyMade();
  if (!course) return;
  const now = Date.now();
  const all = lessons.of(course.id);
  const last = all.at(-1);
  const startTime = (Math.floor((now + MINUTE) / STEP) + 1) * STEP;
  const times = { startTime, endTime: startTime + LENGTH };
  const hasVisitors = last && lessons.attendees(last.id).length > 0;
  if (!last || (hasVisitors && isOver(last))) {
    lessons.create({ ...times, courseId: course.id, name: `Drawing, lesson ${all.length + 1}`, isRecorded: false });
  } else if (!hasVisitors && last.startTime <= now + MINUTE) {
    lessons.move(last.id, times);
  }
}
