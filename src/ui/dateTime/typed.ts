import { i18n } from '@/langs';
import { getDateFormatByLanguage, utcToLocal } from '@/langs/dateTimeUtil';
import { handleNumberLocale, plainDigits } from '@/langs/digits';
import { dayOf } from './days';

/** The day as fields show it in the active language. */
export const writeDay = (day: string): string =>
  day && handleNumberLocale(utcToLocal(`${day} 12:00`, getDateFormatByLanguage().localDateFormat));

/** The day that somebody has typed in the order of the active language; empty for a text that says none. */
export function readDay(text: string): string {
  const numbers = plainDigits(text).match(/\d+/g) ?? [];
  const order = getDateFormatByLanguage().localDateFormat.match(/[yMd]+/g)!.map(([letter]) => letter);
  // Seen from the right, where Arabic begins, its dates have the day first: so pages write them, and so do people.
  if (i18n.isArabLanguage() && numbers[2]?.length === 4) order.reverse();
  const [year, month, date] = [...'yMd'].map((letter) => numbers[order.indexOf(letter)] ?? '');
  // At the end, two digits can only be a year.
  const fullYear = year!.length === 2 && order[2] === 'y' ? `20${year}` : year!;
  if (numbers.length !== 3 || fullYear.length !== 4) return '';
  const day = [fullYear, month!.padStart(2, '0'), date!.padStart(2, '0')].join('/');
  // What no month has becomes a day of the next.
  return dayOf(Date.UTC(Number(fullYear), Number(month) - 1, Number(date))) === day ? day : '';
}

export const writeTime = (time: string): string => handleNumberLocale(time);

/** The time of day that somebody has typed, as "09:15"; empty for a text that says none. */
export function readTime(text: string): string {
  const [, hours, minutes] = /^(\d{1,2})[:：.](\d\d)$/.exec(plainDigits(text.trim())) ?? [];
  return Number(hours) < 24 && Number(minutes) < 60 ? `${hours!.padStart(2, '0')}:${minutes}` : '';
}
