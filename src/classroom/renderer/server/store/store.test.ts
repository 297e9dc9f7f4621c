/*
 * Drives the actions of a real classroom store with fake timers and a mocked reporter, and looks
 * at the state they leave. Each test gets its own Pinia and store, while the injector and the
 * `report` mock are shared, so the one is overwritten and the other cleared.
 */
import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { clientApiWorld } from '@/common/login/testing';
import { BI_NAMESPACE, BI_REPORTER } from '@/framework/common/reporter';
import { injector, stateStore } from '@/framework/renderer';
import type { LiveMember } from '../../../common/live';
import { useClassroomStore } from './index';

/**
 * Has to be at least `LAST_CHANCE` of the discussion actions, which isn't exported: if that grows
 * alone, the lost message is no longer reported in time.
 */
const PERIOD = 3000;

let store: ReturnType<typeof useClassroomStore>;
const report = vi.fn();

beforeEach(() => {
  vi.useFakeTimers();
  setActivePinia(createPinia());
  clientApiWorld();
  // Registered both without a namespace and under the BI one, so a report reaches the mock by
  // either way.
  for (const namespace of [undefined, BI_NAMESPACE]) injector.register(BI_REPORTER, { report }, { overwrite: true }, namespace);
  store = useClassroomStore();
});
afterEach(() => {
  vi.useRealTimers();
  report.mockClear();
});

test('raised hands are counted, and wait until they are taken back', () => {
  const hand = { cmdType: 'raisehand', userId: '7' } as const;
  store.updateOrderContainer({ ...hand, status: 'add' });
  store.updateOrderContainer({ ...hand, status: 'add' });
  expect(store.raisehandContainer).toHaveLength(2);
  store.updateOrderContainer({ ...hand, status: 'clear' });
  // Taking the hands back empties the list but leaves the count of how often hands were raised.
  expect([store.raisehandContainer, store.manyLineOperModel.raiseHand]).toEqual([[], 2]);
});

test('the members are counted for the teaching tools, and the most at once kept', () => {
  const [ada, bo] = ['1', '2'].map((participantId) => ({ participantId }) as LiveMember);
  store.updateMsgStudentList([ada!, bo!]);
  store.updateMsgStudentList([ada!]);
  expect([store.totals, stateStore().getItem('classroom.studentsLength')]).toEqual([2, 1]);
});

// Each row gives what happens while the timer runs and how many reports follow. The callbacks read
// `store` only when called, as it doesn't exist yet when the table is built.
test.each([
  ['is lost when nothing comes', () => undefined, 1],
  ['is not lost when it is confirmed after all', () => store.updateImMessageSuccessList('m'), 0],
  ['of somebody who has signed out is not reported', () => store.cleanClassroomCache(), 0],
])('a message that could not be confirmed %s', (_case, then, reports) => {
  store.updateMsgContainer({ messageId: 'm', userName: 'Mei', messageStatus: 'sending' });
  store.updateMessageTimer('m');
  then();
  vi.advanceTimersByTime(PERIOD);
  expect(report).toHaveBeenCalledTimes(reports);
  if (reports) expect(report).toHaveBeenCalledWith('22020402', 'IMSend', expect.objectContaining({ msgId: 'm', code: -1 }));
});

test('the next person finds nothing of the last one', () => {
  // Taken as text before any change, since the state objects themselves are altered below.
  const fresh = JSON.stringify(store.$state);
  // Changes a map, a list and a nested object in place: a reset that reused the initial objects
  // would keep these entries.
  store.livePortOn.set('7', { streamId: 7, studentNickName: 'Mei', micState: 1, cameraState: 1 });
  store.addBreadcrumb({ path: '/a' });
  store.updateTeacherComponentsStatus({ key: 'isTryLive', value: true });
  Object.assign(store, { csrfToken: 'secret', isRealName: true, selectClassInfo: { classId: '1' } });
  store.cleanClassroomCache();
  expect(JSON.stringify(store.$state)).toBe(fresh);
  // JSON writes any `Map` as `{}`, so the comparison above can't notice a student left on the
  // stage.
  expect(store.livePortOn).toEqual(new Map());
});

test('a path that is in the trail becomes its end; a copied course is a draft of its own', () => {
  // The second `/b` is found at index 1 and cuts off `/c`; the third finds itself at the end and
  // cuts nothing.
  for (const path of ['/a', '/b', '/c', '/b', '/b']) store.addBreadcrumb({ path });
  expect(store.breadcrumbList.map(({ path }) => path)).toEqual(['/a', '/b']);

  const course = { id: '1', name: 'Algebra', audienceClassList: [{ classId: '2', className: '3B' }] } as never;
  store.addDraftInfoToList(course);
  // The selected draft and the last one in the list are one object, so the class disappears from
  // both, while the course it was copied from keeps its own.
  store.selectDraftInfo.audienceClassList!.pop();
  expect(store.draftList[0]).toMatchObject({ name: 'Algebra', draftStatu: true, audienceClassList: [] });
  expect([store.draftList[0]!.id, (course as { audienceClassList: [] }).audienceClassList.length]).toEqual([undefined, 1]);
});
