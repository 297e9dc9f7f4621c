import { getStartDate, utcToLocal } from '@/langs/dateTimeUtil';
import { dayOf } from '@/ui/dateTime/days';

/** A course's `endTime` is the midnight with which its last day begins for whoever has chosen that day. */
const PAST_NOON = 13 * 60 * 60_000;

/** That day, as "2027/01/31". An hour past its noon it is the same date in UTC everywhere, but for a few small islands. */
export function lastDayOf(endTime: string): string {
  const isMidnightHere = utcToLocal(endTime, 'hh:mm') === '00:00';
  return isMidnightHere ? getStartDate(endTime) : dayOf(Date.parse(endTime) + PAST_NOON);
}

/** When the day is over, however long it is here. */
export function endOfCourse(endTime: string): number {
  const day = new Date(endTime);
  return day.setDate(day.getDate() + 1);
}
