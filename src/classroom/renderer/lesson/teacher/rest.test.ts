import { beforeEach, expect, test, vi } from 'vitest';
import { LIVE_STATE } from '@/platform/media/renderer/liveCast';
import { useClassroomStore } from '../../server/store';
import { testLesson, type TestLive } from '../live/testing';
import { createRest } from './rest';

const REFUSED_TWICE = [{ code: 500 }, { code: 500 }, { code: 0 }];

let room: TestLive;
let rest: ReturnType<typeof createRest>;
let store: ReturnType<typeof useClassroomStore>;

beforeEach(async () => {
  const lesson = await testLesson();
  ({ room, store } = lesson);
  store.liveId = '5';
  rest = lesson.make(() => createRest(room.live));
  return lesson.end;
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
