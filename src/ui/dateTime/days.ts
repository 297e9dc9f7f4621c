import { i18n } from '@/langs';
import { formatTags } from '@/langs/tags';

/** Days are texts like "2027/01/31", which sort as they follow each other. These functions count them in UTC, where all are as long. */
const DAY = 86_400_000;

const timeOf = (day: string) => Date.parse(day.replaceAll('/', '-'));

export const dayOf = (time: number): string => {
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? '' : date.toISOString().slice(0, 10).replaceAll('-', '/');
};

export const addDays = (day: string, count: number): string => dayOf(timeOf(day) + count * DAY);

/** The same day of another month, or that month's last one. */
export function addMonths(day: string, count: number): string {
  const [year, month, date] = day.split('/').map(Number) as [number, number, number];
  const last = new Date(Date.UTC(year, month + count, 0));
  return dayOf(last.setUTCDate(Math.min(date, last.getUTCDate())));
}

interface WeekInfo {
  /** From 1 for Monday on. */
  firstDay: number;
}

/** With which day the active language begins the week, from 0 for Sunday on. Older browsers have that in a property. */
function firstWeekday(): number {
  const locale = new Intl.Locale(formatTags(i18n.locale)[0]!) as { getWeekInfo?(): WeekInfo; weekInfo?: WeekInfo };
  return (locale.getWeekInfo?.() ?? locale.weekInfo ?? { firstDay: 1 }).firstDay % 7;
}

/** The days of the month, week by week; nothing stands where a week has days of another month. */
export function weeksOf(day: string): (string | undefined)[][] {
  const first = `${day.slice(0, 8)}01`;
  const before = (new Date(timeOf(first)).getUTCDay() - firstWeekday() + 7) % 7;
  const length = Number(addDays(addMonths(first, 1), -1).slice(8));
  return Array.from({ length: Math.ceil((before + length) / 7) }, (_, week) =>
    Array.from({ length: 7 }, (_, weekday) => {
      const at = 7 * week + weekday - before;
      return at < 0 || at >= length ? undefined : addDays(first, at);
    }),
  );
}

/** In words of the active language. */
export const formatDay = (day: string, options: Intl.DateTimeFormatOptions): string =>
  new Intl.DateTimeFormat(formatTags(i18n.locale), { ...options, calendar: 'gregory', timeZone: 'UTC' }).format(timeOf(day));

/** The names of the days, as a calendar heads its columns. */
export function weekdayNames(): { short: string; long: string }[] {
  // A Sunday.
  const first = addDays('2023/01/01', firstWeekday());
  return Array.from({ length: 7 }, (_, at) => addDays(first, at)).map((day) => ({
    short: formatDay(day, { weekday: 'narrow' }),
    long: formatDay(day, { weekday: 'long' }),
  }));
}
