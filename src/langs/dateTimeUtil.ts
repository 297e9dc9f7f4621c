import { keepLeftToRight } from './catalogue';
import { globalConfig, localDateFormatconf, type DateFormat } from './dateFormats';
import { formatDisplayTime } from './digits';
import { i18n } from './index';
import type { LanguageCode } from './languageList';

/** Milliseconds since 1970, or what a `Date` is made of. */
export type Time = number | string | Date;
type MaybeTime = Time | null | undefined;

const isAbsent = (time: MaybeTime): time is null | undefined | '' => time === undefined || time === null || time === '';

/** The date formats of the active language. */
export function getDateFormatByLanguage(): DateFormat {
  return localDateFormatconf[i18n.locale as LanguageCode] ?? localDateFormatconf.en_US;
}

export function getDateTimeFormat(): string {
  return getDateFormatByLanguage().localDateFormatHM ?? globalConfig.timeFormat;
}

const FIELDS = { Y: 'year', M: 'month', D: 'day', h: 'hour', m: 'minute', s: 'second' } as const;

/** Options of the platform's date formatter for the fields that the letters name. */
export function getFormat(letters = 'YMDhms'): Intl.DateTimeFormatOptions {
  const fields = [...letters].flatMap((letter) => (letter in FIELDS ? [FIELDS[letter as keyof typeof FIELDS]] : []));
  return { hour12: true, ...Object.fromEntries(fields.map((field) => [field, 'numeric'])) };
}

/** A time as Arabic writes it: by the platform's formatter, not by a pattern. */
export function getFormatByArab(letters: string, time: Time): string {
  return new Intl.DateTimeFormat(getDateFormatByLanguage().langType, getFormat(letters)).format(new Date(time));
}

/**
 * The local time in a pattern of y, M, d, h (0 to 23), m and s: one letter
 * without, two with a leading zero. Each letter counts once, all else stays.
 */
export function utcToLocal(time: MaybeTime, pattern: string): string {
  if (isAbsent(time)) return '';
  const date = new Date(time);
  const parts: Record<string, number> = {
    M: date.getMonth() + 1,
    d: date.getDate(),
    h: date.getHours(),
    m: date.getMinutes(),
    s: date.getSeconds(),
  };
  const used = new Set<string>();
  return pattern.replace(/([yMdhms])\1*/g, (run, letter: string) => {
    if (used.has(letter)) return run;
    used.add(letter);
    if (letter === 'y') return String(date.getFullYear()).slice(-run.length);
    return String(parts[letter]).padStart(Math.min(run.length, 2), '0');
  });
}

export function getLocalTime(time: MaybeTime): string {
  if (isAbsent(time)) return '';
  const { localDateFormat, localDateFormatYMD } = getDateFormatByLanguage();
  return localDateFormatYMD ? getFormatByArab(localDateFormatYMD, time) : utcToLocal(time, localDateFormat);
}

/** Day and month. */
export function getLocalDay(time: Time): string {
  const { localDateFormatMD } = getDateFormatByLanguage();
  return i18n.isArabLanguage() ? getFormatByArab(localDateFormatMD, time) : utcToLocal(time, localDateFormatMD);
}

export function getLocalTimeRange(start: MaybeTime, end: MaybeTime): string {
  if (isAbsent(start) || isAbsent(end)) return '';
  const times = `${getFormatTime(start)} - ${getFormatTime(end)}`;
  return `${getLocalTime(start)} ${i18n.isMirrorLanguage() && !i18n.isArabLanguage() ? keepLeftToRight(times) : times}`;
}

export function getFormatTime(time: Time): string {
  const format = getDateTimeFormat();
  return i18n.isArabLanguage() ? getFormatByArab(format, time) : utcToLocal(time, format);
}

export const getFormatDate = (time: Time) => utcToLocal(time, 'yyyy-MM-dd hh:mm');
export const getStartDate = (time: Time) => utcToLocal(time, 'yyyy/MM/dd');
export const getInActiveTime = (time: Time, days: number) => getStartDate(new Date(time).getTime() + days * 86_400_000);

/* Nothing shows these two yet. */

export const getTime = (time: Time) => utcToLocal(time, 'h:m');
export const getSeconds = (time: Time) => utcToLocal(time, 'h:m:s');

/** The time in UTC, to the second: `2024-03-05T01:07:09Z`. */
export function localToUtc(time: MaybeTime): string {
  return isAbsent(time) ? '' : new Date(time).toISOString().replace(/\.\d+/, '');
}

/** How long it is from start to end, without whole days; `00:00:00` when the end isn't later. */
export function getTimeDiff(start: Time, end: Time): string {
  const length = Math.max(0, new Date(end).getTime() - new Date(start).getTime());
  const seconds = Math.round(length / 1000) % 86_400;
  return [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60].map(formatDisplayTime).join(':');
}

/** Minutes and seconds; minutes go on past 59. */
export function formatSeconds(duration: number): string {
  const seconds = Math.trunc(duration);
  return [Math.floor(seconds / 60), seconds % 60].map(formatDisplayTime).join(':');
}

/** The start of the date's day, to compare days. */
export const getTimeFromDateObject = (date: Date) => new Date(date).setHours(0, 0, 0, 0);

/**
 * When the computer's clocks show the time on that day ("2027/01/31", "09:15"); NaN for a time that they leave out. Where they
 * show it twice, it is `known`, if that is one of the two, and otherwise the first that is still to come.
 */
export function whenClocksShow(day: string, time: string, known = NaN): number {
  const isShown = (instant: number) => utcToLocal(instant, 'yyyy/MM/dd hh:mm') === `${day} ${time}`;
  if (isShown(known)) return known;
  const first = new Date(`${day} ${time}`).getTime();
  // Positive west of Greenwich, so it grows when the clocks go back.
  const offsets = [first, first + 3 * 3_600_000].map((instant) => new Date(instant).getTimezoneOffset()) as [number, number];
  const shown = [first, first + (offsets[1] - offsets[0]) * 60_000].filter(isShown);
  return shown.find((instant) => instant > Date.now()) ?? shown[0] ?? NaN;
}

export const getUUID = () => crypto.randomUUID();
