import { i18n } from '@/langs';
import { formatTags } from '@/langs/tags';
import { getLocalTime, whenClocksShow } from '@/langs/dateTimeUtil';
import { LAST_DAY } from '@/platform/media/common/meetings';

export const MINUTE = 60_000;
const QUARTER = 15;

/** "GMT+08:00", as meetings keep their time zone; its offset is fixed. */
const ZONE = /^GMT([+-])(0\d|1[0-5]):([0-5]\d)/;

const two = (value: number) => String(Math.trunc(value)).padStart(2, '0');

/** Milliseconds that a zone is ahead of UTC. */
function offsetOf(zone: string): number {
  const [, sign, hours, minutes] = ZONE.exec(zone) ?? [];
  return (sign === '-' ? -1 : 1) * (Number(hours ?? 0) * 60 + Number(minutes ?? 0)) * MINUTE;
}

/** The computer's offset at that time, as a zone. */
export function getLocalZone(time = Date.now()): string {
  // Positive west of Greenwich.
  const offset = new Date(time).getTimezoneOffset();
  return `GMT${offset > 0 ? '-' : '+'}${two(Math.abs(offset) / 60)}:${two(Math.abs(offset) % 60)}`;
}

/** A day, a time of day and a zone, as forms have them. */
export interface ClockTime {
  /** "2027/01/31"; empty while a form has none. */
  date: string;
  /** "09:15" */
  time: string;
}

/** With the zone's time as its UTC. A record may name any time: one that there isn't becomes the nearest. */
const inZone = (instant: number, zone: string) => new Date(Math.min(Math.max(instant + offsetOf(zone), 0), LAST_DAY) || 0);

/** What clocks show in the zone. */
export function clockTime(instant: number, zone = getLocalZone(instant)): ClockTime {
  const shifted = inZone(instant, zone).toISOString();
  return { date: shifted.slice(0, 10).replaceAll('-', '/'), time: shifted.slice(11, 16) };
}

/** When the clocks of the zone show it; without a zone, those of the computer, which leave out some times: those are NaN. */
export function instantOf({ date, time }: ClockTime, zone?: string): number {
  if (!zone) return whenClocksShow(date, time);
  return Date.parse(`${date.replaceAll('/', '-')}T${time}Z`) - offsetOf(zone);
}

/** The first quarter of an hour that is still to come. */
export function nextQuarter(zone?: string): ClockTime {
  const quarter = QUARTER * MINUTE;
  // All zones are whole quarters of an hour away from each other.
  return clockTime((Math.floor(Date.now() / quarter) + 1) * quarter, zone);
}

/** The day as the active language writes it; without a zone, that of the computer. */
export function formatDate4Lang(instant: number, zone?: string): string {
  // At noon no clock is changed.
  return getLocalTime(instantOf({ date: clockTime(instant, zone).date, time: '12:00' }));
}

/** The time of day as the active language writes it, from 0 to 23 hours. */
export function formatTime4Lang(instant: number, zone = getLocalZone(instant)): string {
  const format = new Intl.DateTimeFormat(formatTags(i18n.locale), { hour: 'numeric', minute: 'numeric', hourCycle: 'h23', timeZone: 'UTC' });
  return format.format(inZone(instant, zone));
}

const WEEK_DAYS = [
  'CONFERENCE_MODULE.CONF_SUNDAY',
  'CONFERENCE_MODULE.CONF_MONDAY',
  'CONFERENCE_MODULE.CONF_TUESDAY',
  'CONFERENCE_MODULE.CONF_WEDNESDAY',
  'CONFERENCE_MODULE.CONF_THURSDAY',
  'CONFERENCE_MODULE.CONF_FRIDAY',
  'CONFERENCE_MODULE.CONF_SATURDAY',
];

export function getI18nedWeekDay(instant: number, zone = getLocalZone(instant)): string {
  return i18n.t(WEEK_DAYS[inZone(instant, zone).getUTCDay()]!);
}

/** Whether a meeting ends on another day than it begins. */
export const isCrossedDay = (start: number, end: number, zone?: string): boolean =>
  clockTime(start, zone).date !== clockTime(end, zone).date;
