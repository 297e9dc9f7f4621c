import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { effectScope, type EffectScope } from 'vue';
import { clientApiWorld } from '@/common/login/testing';
import { LIVE_STATE } from '@/platform/media/renderer/liveCast';
import { useClassroomStore } from '../../server/store';
import { testLive, type TestLive } from '../live/testing';
import { createRest } from './rest';

const REFUSED_TWICE = [{ code: 500 }, { code: 500 }, { code: 0 }];

let scope: EffectScope;
let room: TestLive;
let rest: ReturnType<typeof createRest>;
let store: ReturnType<typeof useClassroomStore>;

beforeEach(async () => {
  vi.useFakeTimers();
  setActivePinia(createPinia());
  clientApiWorld();
  store = useClassroomStore();
  store.liveId = '5';
  room = await testLive();
  scope = effectScope();
  rest = scope.run(() => createRest(room.live))!;
});
afterEach(() => {
  scope.stop();
  vi.useRealTimers();
});

const later = () => vi.advanceTimersByTimeAsync(60_000);

test('a break that the room refuses is told again, until the tutor goes on', async () => {
  room.answers.pauseLiveCast = REFUSED_TWICE;
  expect(await rest.begin()).toBe(false);
  await later();
  expect(room.called('pauseLiveCast')).toHaveLength(3);
  room.answers.pauseLiveCast = [{ code: 500 }];
  await rest.begin();
  store.mute = false;
  await later();
  expect(room.called('pauseLiveCast')).toHaveLength(5);
});

test('the room hears that a break is over until it has taken it', async () => {
  room.answers.resumeLiveCast = REFUSED_TWICE;
  store.liveCastState = LIVE_STATE.PAUSED;
  await later();
  expect(room.called('resumeLiveCast')).toEqual([]);
  store.videoMute = false;
  await later();
  expect(room.called('resumeLiveCast')).toHaveLength(3);
});
