import { getLocalTime } from '@/langs/dateTimeUtil';
import { i18n } from '@/langs';

const MINUTE = 60_000;

const two = (value: number) => String(Math.trunc(value)).padStart(2, '0');

/** The day as the active language writes it. */
export const formatDate4Lang = getLocalTime;

/** The time of day as the active language writes it, from 0 to 23 hours. */
export function formatTime4Lang(time: number): string {
  const language = i18n.locale.replace('_', '-');
  return new Intl.DateTimeFormat(language, { hour: 'numeric', minute: 'numeric', hourCycle: 'h23' }).format(time);
}

/** The computer's offset at that time: "GMT+08:00". */
export function getLocalZone(time = Date.now()): string {
  // Positive west of Greenwich.
  const offset = new Date(time).getTimezoneOffset();
  return `GMT${offset > 0 ? '-' : '+'}${two(Math.abs(offset) / 60)}:${two(Math.abs(offset) % 60)}`;
}

/** Whether a meeting ends on another day than it begins. */
export const isCrossedDay = (start: number, end: number): boolean =>
  new Date(start).toDateString() !== new Date(end).toDateString();

export { MINUTE };
