/*
 * Checks how typed days and times are read and written across languages, and the calendar
 * arithmetic beneath. Days go in and out as texts like 2027/12/31, and an empty text stands for
 * what can't be read. The active language is shared by the tests, so one that needs another sets
 * it first.
 */
import { afterEach, expect, test } from 'vitest';
import { i18n } from '@/langs';
import { getFormatTime } from '@/langs/dateTimeUtil';
import { addDays, addMonths, weeksOf } from './days';
import { readDay, readTime, writeDay, writeTime } from './typed';

// Later tests count on English without setting it.
afterEach(() => i18n.setLocale('en_US'));

// In Thai, 2570 less 543 is 2027, and 70 becomes 2570 first, while 27 is below 60 and so means
// 2027. The last Arabic sample has its year third, which turns the order round.
test.each([
  ['en_US', '12/31/2027', '12-31-2027', '12/31/27'],
  ['de_DE', '31.12.2027', '31. 12. 2027', '31.12.27'],
  ['hu_HU', '2027. 12. 31.', '2027-12-31'],
  ['ko_KR', '2027. 12. 31.', '2027년 12월 31일'],
  ['th_TH', '31/12/2027', '31/12/2570', '31/12/27', '31/12/70'],
  ['ar_SA', '٢٠٢٧/١٢/٣١', '2027/12/31', '۲۰۲۷/۱۲/۳۱', '٣١\u200f/١٢\u200f/٢٠٢٧'],
])('%s writes the day as it reads it, in any digits', async (code, written, ...others) => {
  await i18n.setLocale(code);
  expect(writeDay('2027/12/31')).toBe(written);
  for (const text of [written, ...others]) expect(readDay(text), text).toBe('2027/12/31');
});

test('a text that says no day, or could say two, is none', async () => {
  // 29 February 2027 rolls over to 1 March and so differs from what was typed; a time adds two
  // numbers to the three allowed.
  for (const text of ['', '3/5', 'March 5', '2/29/2027', '13/1/2027', '1/31/202', '0/1/2027', '1/31/2027 10:00']) expect(readDay(text), text).toBe('');
  // Somebody else's order.
  await i18n.setLocale('zh_CN');
  // The year comes first here, and two digits are taken for a year only at the end.
  for (const text of ['31/12/2027', '12/31/2027', '05/03/28']) expect(readDay(text), text).toBe('');
});

test('times are read to the minute, and never guessed', async () => {
  expect(['9:15', '09.15', ' 23:59 ', '٠٠:٠٠', '１４：３０'].map(readTime)).toEqual(['09:15', '09:15', '23:59', '00:00', '14:30']);
  // Minutes need two digits, and an hour with an Arabic half-day letter must lie from 1 to 12,
  // which 14 and 0 don't.
  for (const text of ['', '24:00', '9:60', '9', '2:30 pm', '9:1', '14:30 م', '0:30 ص']) expect(readTime(text), text).toBe('');
  await i18n.setLocale('ar_SA');
  expect([writeTime('09:15'), writeTime('')]).toEqual(['٠٩:١٥', '']);
  // Fields take what pages write.
  for (const time of ['00:05', '09:15', '12:00', '23:59']) expect(readTime(getFormatTime(`2027/01/31 ${time}`)), time).toBe(time);
});

test('a calendar has every day of its month in the weeks of the language', async () => {
  // 1 January 2027 is a Friday: index 5 in weeks from Sunday, 4 from Monday.
  for (const [code, first] of [['en_US', 5], ['de_DE', 4]] as const) {
    await i18n.setLocale(code);
    const weeks = weeksOf('2027/01/15');
    expect(weeks[0]!.indexOf('2027/01/01')).toBe(first);
    expect(weeks.flat().filter(Boolean)).toEqual(Array.from({ length: 31 }, (_, at) => addDays('2027/01/01', at)));
  }
  // The 31st and the 29th are cut to February's 28 days.
  expect([addMonths('2027/01/31', 1), addMonths('2028/02/29', 12), addMonths('2027/01/31', -1)]).toEqual(['2027/02/28', '2029/02/28', '2026/12/31']);
});
