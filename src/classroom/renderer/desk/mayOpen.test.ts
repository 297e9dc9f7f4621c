import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { clientApiWorld } from '@/common/login/testing';
import { LIVE_ACTIVITY } from '@/common/liveActivity';
import { i18n } from '@/langs';
import type { TextTable } from '@/langs/catalogue';
import { earlyNotice, isForToday, isInOtherChannel } from './mayOpen';

const told = vi.hoisted(() => [] as string[]);
vi.mock('@/ui/toast', () => ({ toast: (text: string) => told.push(text) }));

let world: ReturnType<typeof clientApiWorld>;

beforeAll(async () => {
  await i18n.addCatalogue('', import.meta.glob<TextTable>('../../langs/*.json', { import: 'default' }));
  await i18n.setLocale('en_US');
});
beforeEach(() => {
  world = clientApiWorld();
  told.length = 0;
});

test.each([
  ['', false],
  ['classroom', false],
  ['conference', true],
] as const)('while "%s" is live, another activity keeps a lesson from opening: %s', (activity, stops) => {
  world.state.setItem(LIVE_ACTIVITY, activity);
  expect(isInOtherChannel()).toBe(stops);
  expect(told).toEqual(stops ? ['Another session is already in progress.'] : []);
});

test('a lesson opens so many minutes before its start', () => {
  const inMinutes = (minutes: number) => Date.now() + minutes * 60_000;
  expect(earlyNotice(inMinutes(600))).toBeUndefined();
  world.config.setItem('my.classroomCommonConfig', { earlyEnterMaxTime: 10 });
  const notices = [9, -5, 11].map((minutes) => earlyNotice(inMinutes(minutes)));
  expect(notices).toEqual([undefined, undefined, 'Classroom opens 10 min before the lesson starts.']);
});

test.each([
  ['before midnight', 59, 10, true],
  ['after it', 61, 10, false],
  ['after it, and open already', 61, 61, true],
  ['after it, and always open', 61, 0, true],
])('today has the lessons that begin %s: %s minutes ahead, open %s before: %s', (_case, ahead, earlyEnterMaxTime, isShown) => {
  const now = new Date(2099, 6, 5, 23, 0).getTime();
  expect(isForToday({ startTime: new Date(now + ahead * 60_000).toISOString(), earlyEnterMaxTime }, now)).toBe(isShown);
});
