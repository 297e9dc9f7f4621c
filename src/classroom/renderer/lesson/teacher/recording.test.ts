import { beforeEach, expect, test, vi } from 'vitest';
import { LIVE_STATE, LIVE_STREAM, type CdnLiveConverter } from '@/platform/media/renderer/liveCast';
import { useClassroomStore } from '../../server/store';
import { testLesson, type TestLive } from '../live/testing';
import { createRecording } from './recording';
import { recordLayout } from './recordLayout';

const RETRIES = 10_000;

let room: TestLive;
let recording: ReturnType<typeof createRecording>;
let store: ReturnType<typeof useClassroomStore>;

beforeEach(async () => {
  const lesson = await testLesson();
  ({ room, store } = lesson);
  store.$patch({ teacherMediaUid: 1, shareActive: true });
  recording = lesson.make(() => createRecording(room.live));
  return lesson.end;
});

const later = () => vi.advanceTimersByTimeAsync(RETRIES);
/** What each request wanted to have recorded; nothing where it ended the stream. */
const layouts = () =>
  room.called('updateCdnLive').map(([request]) => {
    const { transcodeOptions } = (request as { cdnLiveConverter: CdnLiveConverter }).cdnLiveConverter;
    return transcodeOptions?.videoOptions.layout.map(({ rtcStreamUid }) => rtcStreamUid);
  });

test('what is on air is recorded, and nothing in a break', async () => {
  await later();
  store.teacherShowCamera = true;
  await later();
  store.livePortOn.set('7', { streamId: 7, studentNickName: 'Mei', micState: 1, cameraState: 1 });
  await later();
  store.$patch({ shareActive: false, shareMediaUid: 9 });
  await later();
  store.liveCastState = LIVE_STATE.PAUSED;
  await later();
  store.liveCastState = LIVE_STATE.ON_AIR;
  await later();
  expect(layouts()).toEqual([[1], [1, 7], [9, 1, 7], undefined, [9, 1, 7]]);
  expect(room.called('startCdnLiveCast')).toHaveLength(2);
});

test('after three more tries the tutor is asked to try again', async () => {
  room.answers.updateCdnLive = [...Array.from({ length: 5 }, () => ({ code: 1 })), { code: 0 }];
  store.teacherShowCamera = true;
  await vi.advanceTimersByTimeAsync(5000);
  expect([recording.isSet.value, recording.failure.value]).toEqual([false, undefined]);
  await later();
  expect([layouts().length, recording.failure.value]).toEqual([4, 'interrupted']);
  const again = recording.retry();
  await vi.advanceTimersByTimeAsync(1000);
  expect(recording.failure.value).toBe('retrying');
  await later();
  await again;
  expect([recording.isSet.value, recording.failure.value]).toEqual([true, undefined]);
});

test('without a word of the tutor, it goes on by itself later', async () => {
  room.answers.updateCdnLive = [...Array.from({ length: 4 }, () => ({ code: 1 })), { code: 0 }];
  store.teacherShowCamera = true;
  await later();
  expect(recording.failure.value).toBe('interrupted');
  await vi.advanceTimersByTimeAsync(15_000);
  expect(recording.failure.value).toBeUndefined();
});

test('while the stream is away the tutor reads so, whatever comes on air meanwhile', async () => {
  const turn = (isOnAir: boolean) => room.raise('onCdnLiveChange', { streamId: LIVE_STREAM.RECORD, isOnAir });
  store.teacherShowCamera = true;
  await later();
  turn(false);
  expect(recording.failure.value).toBe('retrying');
  room.answers.updateCdnLive = [{ code: 1 }, { code: 0 }];
  store.$patch({ shareActive: false, shareMediaUid: 9 });
  await later();
  expect([recording.failure.value, layouts().at(-1)]).toEqual(['retrying', [9, 1]]);
  turn(true);
  await later();
  expect([recording.failure.value, layouts().at(-1)]).toEqual([undefined, [9, 1]]);
});

test('a recording that the room has not heard of can be tried again', async () => {
  room.answers.startCdnLiveCast = [{ code: 1 }, { code: 0 }];
  store.teacherShowCamera = true;
  await later();
  expect(recording.failure.value).toBe('start');
  await recording.retry();
  expect(recording.failure.value).toBeUndefined();
});

test('students stand in rows above the tutor, below a shared screen', () => {
  const { layout } = recordLayout({ screen: 9, camera: 1, students: Array.from({ length: 15 }, (_, index) => 10 + index) })
    .transcodeOptions!.videoOptions;
  const [screen, camera, first] = layout.map(({ region }) => region.zIndex);
  expect(screen! > first! && first! > camera!).toBe(true);
  expect(layout.at(-1)!.region).toMatchObject({ xPos: 0, yPos: 74 });
});
