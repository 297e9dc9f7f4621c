import { expect, it } from 'vitest';
import { i18n } from '@/langs';
import { badgeText, shownTabs } from './menu';

it.each([
  ['en_US', 0, ''],
  ['en_US', -2, ''],
  ['en_US', 9, '9'],
  ['en_US', 99, '99'],
  ['en_US', 100, '99+'],
  ['ar_SA', 12, '١٢'],
  ['ar_SA', 150, '٩٩+'],
])('%s: a badge for %i reads "%s"', async (language, count, text) => {
  await i18n.setLocale(language);
  expect(badgeText(count)).toBe(text);
});

it.each([
  [undefined, ['OV_Message', 'OV_Contact', 'OV_Meeting', 'OV_Desk', 'OV_Settings']],
  [0, ['OV_Message', 'OV_Contact', 'OV_Meeting', 'OV_Desk', 'OV_Settings']],
  [1, ['OV_Contact', 'OV_Desk', 'OV_Settings']],
  [2, ['OV_Contact', 'OV_Desk', 'OV_Settings']],
])('age group %s sees %j', (ageGroup, expected) => {
  const registered = Object.entries({ OV_Settings: 10, OV_Message: 999, OV_Desk: 50, OV_Contact: 999, OV_Meeting: 60 });
  const isForAdults = (name: string) => ['OV_Message', 'OV_Meeting'].includes(name);
  const tabs = registered.map(([name, weight]) => ({ name, weight, uri: '', icon: '', isForAdults: isForAdults(name) }));
  expect(shownTabs(tabs, ageGroup).map(({ name }) => name)).toEqual(expected);
});
