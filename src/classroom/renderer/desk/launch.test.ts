import { createPinia, setActivePinia } from 'pinia';
import { beforeEach, expect, test, vi } from 'vitest';
import { clientApiWorld } from '@/common/login/testing';
import { LIVE_ACTIVITY } from '@/common/liveActivity';
import { RESULT_CODE, type SectionInfo } from '../../common/records';
import { classroomEventBus } from '../server/eventBus';
import { useClassroomStore } from '../server/store';
import { handleBeginClass, openGoClass } from './launch';
import type { DeskScheduleItem } from './tab/deskLayout';

const { opened, joinSection, getSection } = vi.hoisted(() => ({ opened: [] as unknown[], joinSection: vi.fn(), getSection: vi.fn() }));
vi.mock('@/platform/runtime/renderer', () => ({
  runtime: { send: (_channel: unknown, record: string) => opened.push(JSON.parse(record)), on: () => () => undefined },
}));
vi.mock('@/ui/toast', () => ({ toast: () => undefined }));
vi.mock('../server/api', () => ({ api: { joinSection, getSection } }));

const inMinutes = (minutes: number) => new Date(Date.now() + minutes * 60_000).toISOString();
const today: DeskScheduleItem = { text: 'Drawing', belongTo: 'Art', startTime: inMinutes(0), endTime: inMinutes(45) };
const isPending = () => useClassroomStore().teacherComponentsStatus.isTryLive;

let world: ReturnType<typeof clientApiWorld>;
beforeEach(() => {
  setActivePinia(createPinia());
  world = clientApiWorld();
  opened.length = 0;
  getSection.mockRejectedValue(new Error('timeout'));
});

test.each([
  ['in time', 9, 10, 1],
  ['begun', -5, 10, 1],
  ['too early', 11, 10, 0],
  ['whenever the person likes', 600, 0, 1],
])('a lesson of today opens once, as it is: %s', async (_case, start, earlyEnterMaxTime, times) => {
  const lesson = { ...today, startTime: inMinutes(start), earlyEnterMaxTime };
  await Promise.all([openGoClass(lesson), openGoClass(lesson)]);
  expect(opened).toEqual(Array.from({ length: times }, () => lesson));
});

test('nothing opens during a meeting', async () => {
  world.state.setItem(LIVE_ACTIVITY, 'conference');
  await openGoClass(today);
  expect([opened, isPending()]).toEqual([[], false]);
});

test.each([
  ['opens', '', true],
  ['leaves whoever is in a meeting by then there', 'conference', false],
] as const)('a lesson that was moved to an earlier time while its page was open %s', async (_case, activity, opens) => {
  const lesson = { ...today, startTime: inMinutes(60), earlyEnterMaxTime: 10 };
  const startTime = inMinutes(0);
  getSection.mockImplementation(async () => {
    world.state.setItem(LIVE_ACTIVITY, activity);
    return { result: { resultCode: RESULT_CODE.OK }, data: { startTime } };
  });
  await openGoClass(lesson);
  expect([opened, isPending()]).toEqual([opens ? [{ ...lesson, startTime }] : [], opens]);
});

const section = { id: '1', name: 'Drawing', startTime: inMinutes(0) } as SectionInfo;
const course = { type: 2, displayId: '123' } as const;
const answer = (resultCode: number) => async () => ({ result: { resultCode } });

test.each([
  ['its tutor', 'creator', answer(RESULT_CODE.LESSON_FULL), true],
  ['whoever may join', 'student', answer(0), true],
  ['whoever is refused there', 'student', answer(RESULT_CODE.NOT_ALLOWED), true],
  ['nobody else when it is full', 'student', answer(RESULT_CODE.LESSON_FULL), false],
  ['nobody without an answer', 'student', () => Promise.reject(new Error('timeout')), false],
  ['nobody who is in a meeting by then', 'student', () => (world.state.setItem(LIVE_ACTIVITY, 'conference'), answer(0)()), false],
] as const)('a lesson of a course opens for %s', async (who, role, join, opens) => {
  joinSection.mockImplementation(join);
  const full = vi.fn();
  classroomEventBus.once('show-trial-overrun', full);
  await handleBeginClass(section, { ...course, role });
  expect(opened).toEqual(opens ? [{ ...section, ...course, role }] : []);
  expect(isPending()).toBe(opens);
  expect(full).toHaveBeenCalledTimes(who.includes('full') ? 1 : 0);
  classroomEventBus.removeAllListeners();
});
