import { expect, test } from 'vitest';
import * as dateTimeUtil from './dateTimeUtil';
import { handleNumberLocale } from './digits';
import { i18n } from './index';

const AFTERNOON = new Date(2024, 2, 5, 14, 7, 9);
const LATER = new Date(2024, 2, 5, 15, 30);

test.each([
  ['en_US', '3/5', '3/5/2024', '3/5/2024 14:07 - 15:30', '14:07'],
  ['de_DE', '5.3', '5.3.2024', '5.3.2024 14:07 - 15:30', '14:07'],
  ['hu_HU', '03. 05.', '2024. 03. 05.', '2024. 03. 05. 14:07 - 15:30', '14:07'],
  ['ko_KR', '3. 5.', '2024. 3. 5.', '2024. 3. 5. 14:07 - 15:30', '14:07'],
  ['sr_RS', '05. 03', '05. 03. 2024.', '05. 03. 2024. 14:07 - 15:30', '14:07'],
  ['zz_ZX', '3/5', '3/5/2024', '3/5/2024 14:07 - 15:30', '14:07'],
  ['iw_IL', '5.3', '5.3.2024', '5.3.2024 \u206614:07 - 15:30\u2069', '14:07'],
  ['ar_SA', '٥‏/٣', '٥‏/٣‏/٢٠٢٤', '٥‏/٣‏/٢٠٢٤ ٢:٠٧ م - ٣:٣٠ م', '٢:٠٧ م'],
])('%s writes dates its own way', async (code, day, date, range, time) => {
  await i18n.setLocale(code);
  expect(dateTimeUtil.getLocalDay(AFTERNOON)).toBe(day);
  expect(dateTimeUtil.getLocalTime(AFTERNOON)).toBe(date);
  expect(dateTimeUtil.getLocalTimeRange(AFTERNOON.getTime(), LATER)).toBe(range);
  expect(dateTimeUtil.getFormatTime(AFTERNOON)).toBe(time);
});

test('formats that are the same in every language', async () => {
  await i18n.setLocale('en_US');
  const { utcToLocal, getTimeDiff, formatSeconds, localToUtc, getTimeFromDateObject } = dateTimeUtil;
  expect(utcToLocal(AFTERNOON, 'yy-MM-d hh:m:ss d')).toBe('24-03-5 14:7:09 d');
  expect(dateTimeUtil.getFormatDate(AFTERNOON)).toBe('2024-03-05 14:07');
  expect(dateTimeUtil.getInActiveTime(AFTERNOON, 30)).toBe('2024/04/04');
  expect(localToUtc(Date.UTC(2024, 2, 5, 1, 7, 9, 500))).toBe('2024-03-05T01:07:09Z');
  expect([localToUtc(undefined), utcToLocal(null, 'yyyy'), dateTimeUtil.getLocalTimeRange(AFTERNOON, '')]).toEqual(['', '', '']);
  expect([59, 60, 61, 3600].map(formatSeconds)).toEqual(['00:59', '01:00', '01:01', '60:00']);
  expect([-5, 0, 59_600, 3_661_000, 90_000_000].map((length) => getTimeDiff(0, length))).toEqual([
    '00:00:00',
    '00:00:00',
    '00:01:00',
    '01:01:01',
    '01:00:00',
  ]);
  expect(getTimeFromDateObject(new Date(2024, 11, 25, 23, 59))).toBe(new Date(2024, 11, 25).getTime());
});

test('numbers take the digits of the language', async () => {
  await i18n.setLocale('ar_SA');
  expect(dateTimeUtil.formatSeconds(75)).toBe('٠١:١٥');
  expect(handleNumberLocale(1200)).toBe('١٢٠٠');
  await i18n.setLocale('de_DE');
  const values = [1200, 'x', '5'];
  expect(handleNumberLocale(values)).toBe(values);
  expect(values).toEqual(['1.200', 'x', '5']);
});
