/*
 * Checks how the tutor's devices and the stream to the students depend on each other, with a test
 * room whose answers can be set per method. Lists in room.answers are used up call by call, and
 * room.called shows what reached the service.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { i18n } from '@/langs';
import { useClassroomStore } from '../../server/store';
import { testLesson, type TestLive } from '../live/testing';
import { createTeacherCamera, type TeacherCamera } from './camera';

const { told } = vi.hoisted(() => ({ told: [] as string[] }));
vi.mock('@/ui/toast', () => ({ toast: (text: string) => told.push(text) }));
vi.mock('@/platform/runtime/renderer', () => ({ runtime: { send: () => undefined } }));

let room: TestLive;
let camera: TeacherCamera;
let store: ReturnType<typeof useClassroomStore>;

beforeEach(async () => {
  const lesson = await testLesson();
  ({ room, store } = lesson);
  told.length = 0;
  camera = lesson.make(() => createTeacherCamera(room.live));
  // Vitest runs a function returned from beforeEach as the cleanup after the test.
  return lesson.end;
});

const toggle = async (device: 'audio' | 'video') => {
  // Not awaited until time has moved on: the pauses between retries need the timers to advance.
  // Ten seconds cover three pauses of 2,000 ms.
  const done = camera.handleAudioOrVideo(device);
  await vi.advanceTimersByTimeAsync(10_000);
  await done;
};
/**
 * The store keeps what is off, so both are turned round: [true, false] means microphone on, camera
 * off.
 */
const devices = () => [store.mute, store.videoMute].map((isOff) => !isOff);

test('the first device that goes on brings the stream, of which the students are told once', async () => {
  // Both clicks overlap, and the stream must still be started once.
  await Promise.all([toggle('audio'), toggle('video')]);
  expect(devices()).toEqual([true, true]);
  expect([room.called('updateCdnLive'), room.called('startCdnLiveCast')].map(({ length }) => length)).toEqual([1, 1]);
  await camera.rest();
  expect([devices(), store.teacherShowCamera]).toEqual([[false, false], true]);
  await camera.closeAudioAndVideo();
  expect(store.teacherShowCamera).toBe(false);
  await toggle('video');
  expect(room.called('startCdnLiveCast')).toHaveLength(2);
});

test('students who could not be told of the stream are told with the next click', async () => {
  // The first notice fails, the first video click repeats it, and the last click, which turns the
  // camera on again, sends none.
  room.answers.startCdnLiveCast = [{ code: 1 }, { code: 0 }];
  await toggle('audio');
  await toggle('video');
  await toggle('video');
  await toggle('video');
  expect(room.called('startCdnLiveCast')).toHaveLength(2);
});

test('a stream that the service refuses four times leaves the devices off, and the next click begins anew', async () => {
  // One try and three retries are refused; the fifth answer is for the second click.
  room.answers.updateCdnLive = [{ code: 1 }, { code: 1 }, { code: 1 }, { code: 1 }, { code: 0 }];
  await toggle('video');
  expect(room.called('updateCdnLive')).toHaveLength(4);
  expect([devices(), told]).toEqual([[false, false], [i18n.t('KVT_Teacher_NetworkExceptionBeginClassFail')]]);
  await toggle('video');
  expect([devices(), store.teacherShowCamera]).toEqual([[false, true], true]);
});

test('a device that gives nothing stays off, and the tutor is told', async () => {
  room.answers.enableLocalVideoStream = [{ code: 100_002 }];
  await toggle('video');
  expect([devices(), told]).toEqual([[false, false], [i18n.t('OV_BeautyFailedStartCamera')]]);
  expect(room.called('updateCdnLive')).toEqual([]);
});

test('a stream that the service does not end is still there', async () => {
  await toggle('video');
  // The refused stop throws before the state is reset, so closing can be tried again.
  room.answers.updateCdnLive = [{ code: 1 }, { code: 0 }];
  await expect(camera.closeAudioAndVideo()).rejects.toThrow();
  expect(store.teacherShowCamera).toBe(true);
  await camera.closeAudioAndVideo();
  expect(store.teacherShowCamera).toBe(false);
});
