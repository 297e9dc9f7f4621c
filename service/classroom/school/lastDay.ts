import type { Course } from './courses';

const HOUR = 60 * 60_000;

/** Of all zones. Making them takes long, and a list has many courses. */
let clocks: Intl.DateTimeFormat[] | undefined;
const makeClocks = () =>
  Intl.supportedValuesOf('timeZone').map((timeZone) => new Intl.DateTimeFormat('en', { timeZone, timeStyle: 'short', hourCycle: 'h23' }));

/** Whether the clocks go back on the day that begins then, in some zone where that is midnight. */
const isLong = (lastDay: number): boolean =>
  (clocks ??= makeClocks()).some((clock) => [lastDay, lastDay + 25 * HOUR].every((time) => clock.format(time) === '00:00'));

/** Whether the course's last day is over then. Its tutor's zone is known only by the midnight with which it begins. */
export function isAfter({ lastDay }: Pick<Course, 'lastDay'>, time = Date.now()): boolean {
  const hours = (time - lastDay) / HOUR;
  return hours >= 25 || (hours >= 24 && !isLong(lastDay));
}
