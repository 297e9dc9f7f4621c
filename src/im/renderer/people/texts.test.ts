import { beforeAll, expect, test } from 'vitest';
import { i18n } from '@/langs';
import type { TextTable } from '@/langs/catalogue';
import { formatMessageTime, markTimeLines } from '../chat/timeLines';
import { handleInviteFrdType } from './friendNotify';

beforeAll(async () => {
  await i18n.addCatalogue('IM_MODULE.', import.meta.glob<TextTable>('../../langs/*.json', { import: 'default' }));
  await i18n.setLocale('en_US');
});

test.each([
  ['2027-03-10T00:00', '00:00'],
  ['2027-03-11T09:05', '09:05'],
  ['2027-03-09T23:59', 'Yesterday 23:59'],
  ['2027-01-02T08:00', '01/02 08:00'],
  ['2026-12-31T08:00', '2026/12/31 08:00'],
])('a message of %s is labelled %s', (date, label) => {
  expect(formatMessageTime(date, new Date('2027-03-10T12:00'))).toBe(label);
});

test('time lines stand some minutes apart, also from those that are there', () => {
  const at = (minute: number, isShowTimeLine?: boolean) => ({
    msg_date: Date.UTC(2027, 0, 1, 10, minute),
    isShowTimeLine,
  });
  const lines = (messages: Parameters<typeof markTimeLines>[0]) =>
    markTimeLines(messages, 5).map((message) => Boolean(message.isShowTimeLine));
  expect(lines([at(0), at(3), at(6)])).toEqual([true, false, true]);
  expect(lines([at(0), at(6), at(9, true), { msg_date: null }, at(14)])).toEqual([true, false, true, false, true]);
});

test.each([
  // Type, side, days ago.
  [0, 0, 8, 'Sent'],
  [0, 1, 6, 'Accept'],
  [0, 1, 8, 'Expired'],
  [3, 1, 8, 'Accepted'],
  [1, 0, 1, 'Accepted'],
  [5, 1, 1, 'Accepted'],
  [7, 1, 1, ''],
  [0, 2, 1, ''],
])('a friend notice of type %i and side %i, %i days old, says "%s"', (type, notifiedSide, days, label) => {
  expect(handleInviteFrdType(type, { notifiedSide, send_time: String(Date.now() - days * 86_400_000) })).toBe(label);
});
