import { dayOf } from '@/ui/dateTime/days';

/** A course's `endTime` is the midnight with which its last day begins for whoever has chosen that day. */
const HALF_DAY = 12 * 60 * 60_000;

/** That day, as "2027/01/31": at its noon it is the same date in UTC nearly everywhere. */
export const lastDayOf = (endTime: string): string => dayOf(Date.parse(endTime) + HALF_DAY);

/** When the day is over, however long it is here. */
export function endOfCourse(endTime: string): number {
  const day = new Date(endTime);
  return day.setDate(day.getDate() + 1);
}
