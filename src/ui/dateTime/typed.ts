import { i18n } from '@/langs';
import { getDateFormatByLanguage, utcToLocal } from '@/langs/dateTimeUtil';
import { handleNumberLocale, plainDigits } from '@/langs/digits';
import { dayOf } from './days';

/** The day as fields show it in the active language. */
export const writeDay = (day: string): string =>
  day && handleNumberLocale(utcToLocal(`${day} 12:00`, getDateFormatByLanguage().localDateFormat));

/** Thais count the years from 543 before, and many write only two digits of them: 70 for 2570, which is 2027. */
function yearOf(digits: string, isShort: boolean): string {
  const isThai = i18n.locale === 'th_TH' && (isShort ? digits >= '60' : digits.length === 4 && digits >= '2400');
  const year = isShort ? `${isThai ? 25 : 20}${digits}` : digits;
  return isThai ? String(Number(year) - 543) : year;
}

/** The day that somebody has typed in the order of the active language; empty for a text that says none. */
export function readDay(text: string): string {
  const numbers = plainDigits(text).match(/\d+/g) ?? [];
  const order = getDateFormatByLanguage().localDateFormat.match(/[yMd]+/g)!.map(([letter]) => letter);
  // Seen from the right, where Arabic begins, its dates have the day first: so pages write them, and so do people.
  if (i18n.isArabLanguage() && numbers[2]?.length === 4) order.reverse();
  const [year, month, date] = [...'yMd'].map((letter) => numbers[order.indexOf(letter)] ?? '');
  // At the end, two digits can only be a year.
  const fullYear = yearOf(year!, year!.length === 2 && order[2] === 'y');
  if (numbers.length !== 3 || fullYear.length !== 4) return '';
  const day = [fullYear, month!.padStart(2, '0'), date!.padStart(2, '0')].join('/');
  // What no month has becomes a day of the next.
  return dayOf(Date.UTC(Number(fullYear), Number(month) - 1, Number(date))) === day ? day : '';
}

export const writeTime = (time: string): string => handleNumberLocale(time);

/** The time of day that somebody has typed, as "09:15"; empty for a text that says none. */
export function readTime(text: string): string {
  const [, typed, minutes, half] = /^(\d{1,2})[:：.](\d\d)\s*([صم])?$/.exec(plainDigits(text.trim())) ?? [];
  // Arabic pages write the hours up to 12, with a letter for the half of the day.
  if (half && !(Number(typed) >= 1 && Number(typed) <= 12)) return '';
  const hours = half ? (Number(typed) % 12) + (half === 'م' ? 12 : 0) : Number(typed);
  return hours < 24 && Number(minutes) < 60 ? `${String(hours).padStart(2, '0')}:${minutes}` : '';
}
