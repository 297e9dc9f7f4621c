import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { i18n } from '@/langs';
import { LIVE_PERSON_REFUSED } from '@/platform/media/renderer/liveCast';
import { useClassroomStore } from '../../server/store';
import { testLesson, type TestLive } from '../live/testing';
import { captureSize, scaleWidthAndHeight } from './screenLayout';
import { createTeacherSharing, type ShareChoice, type TeacherSharing } from './sharing';

const { told } = vi.hoisted(() => ({ told: [] as string[] }));
vi.mock('@/ui/toast', () => ({ toast: (text: string) => told.push(text) }));
vi.mock('@/platform/runtime/renderer', () => ({ runtime: { send: () => undefined } }));

const SCREEN = { shareType: 'screen', shareObject: { width: 1280, height: 720 } } as ShareChoice;

let room: TestLive;
let sharing: TeacherSharing;
let store: ReturnType<typeof useClassroomStore>;
/** The tutor's microphone and the students', in the order of what happens to them. */
let sounds: unknown[];

beforeEach(async () => {
  vi.stubGlobal('screen', { width: 1920, height: 1080 });
  const lesson = await testLesson();
  ({ room, store } = lesson);
  told.length = 0;
  sounds = [];
  room.answers.startShare = [{ code: 0, result: { mediaUid: 7 } }];
  sharing = lesson.make(() =>
    createTeacherSharing({
      live: room.live,
      camera: { handleAudioOrVideo: async (device) => void sounds.push(device), goOnAir: async () => void sounds.push('on air') },
      linkMic: { muteAll: async (isMuted) => void sounds.push(isMuted) },
    }),
  );
  return lesson.end;
});
afterEach(() => void vi.unstubAllGlobals());

async function choose(choice = SCREEN): Promise<void> {
  const done = sharing.selectSource(choice);
  await vi.advanceTimersByTimeAsync(10_000);
  await done;
}
const names = () => room.calls.map(([name]) => name);

test('a second screen takes the place of the first, and a window that closes ends the sharing', async () => {
  await choose();
  expect([store.shareActive, store.shareMediaUid]).toEqual([false, 7]);
  expect(names()).toEqual(['startShare', 'updateCdnLive', 'startCdnLiveCast']);
  room.calls.length = 0;
  await choose();
  expect(names()).toEqual(['updateCdnLive', 'stopShare', 'stopCdnLiveCast', 'startShare', 'updateCdnLive', 'startCdnLiveCast']);
  room.answers.updateCdnLive = [{ code: 1 }, { code: 0 }];
  room.raise('onReportDeskShareStateNotify', { code: 0, msg: '', result: { shareState: 0 } } as never);
  await vi.advanceTimersByTimeAsync(1000);
  expect([store.shareActive, store.shareMediaUid]).toEqual([true, null]);
});

test('a screen that the service refuses leaves nothing captured and nobody muted', async () => {
  room.answers.updateCdnLive = [{ code: 1 }, { code: 0 }];
  store.teShareAudio = true;
  vi.spyOn(room.live, 'enableLoopbackRecording').mockResolvedValue(0);
  await choose();
  expect([store.shareActive, told]).toEqual([true, [i18n.t('KVT_Liveportal_teaZmErrorAgain')]]);
  expect(names().at(-1)).toBe('stopShare');
  expect(sounds).toEqual(['audio', 'on air', true, false]);
});

test('a window that closes while its sharing begins is shown to nobody', async () => {
  store.teShareAudio = true;
  let isHeard!: (code: number) => void;
  vi.spyOn(room.live, 'enableLoopbackRecording').mockReturnValueOnce(new Promise((resolve) => (isHeard = resolve))).mockResolvedValue(0);
  const begun = sharing.selectSource(SCREEN);
  await vi.advanceTimersByTimeAsync(1000);
  room.raise('onReportDeskShareStateNotify', { code: 0, msg: '', result: { shareState: 0 } } as never);
  isHeard(0);
  await vi.advanceTimersByTimeAsync(10_000);
  await begun;
  expect([store.shareActive, sharing.shared, told]).toEqual([true, undefined, []]);
  expect(sounds).toEqual(['audio', 'on air', true, false]);
  expect(names()).not.toContain('startCdnLiveCast');
});

test('a sound that nobody hears is told; the tutor speaks all the same, and so do the students', async () => {
  store.$patch({ teShareAudio: true, mute: true });
  vi.spyOn(room.live, 'enableLoopbackRecording').mockResolvedValue(-1);
  await choose();
  expect([store.shareActive, told, sounds]).toEqual([false, [i18n.t('OV_ShareAudioFailed')], ['audio']]);
});

test('who refuses in the browser is not told of an error', async () => {
  room.answers.startShare = [{ code: LIVE_PERSON_REFUSED }];
  await choose();
  expect([store.shareActive, told, names()]).toEqual([true, [], ['startShare']]);
});

test.for([
  [{ width: 3840, height: 2160 }, { width: 1920, height: 1080 }],
  [{ width: 1080, height: 2400 }, { width: 486, height: 1080 }],
  [{ width: 801, height: 1 }, { width: 800, height: 2 }],
])('students get %o as %o', ([captured, seen]) => {
  expect(scaleWidthAndHeight(captured!)).toEqual(seen);
});

test.for([
  ['screen', { width: 1366, height: 768 }, { width: 1366, height: 768 }],
  ['windows', { width: 960, height: 480 }, { width: 1920, height: 960 }],
  ['windows', { width: 300, height: 600 }, { width: 540, height: 1080 }],
  ['windows', { width: 0, height: 0 }, { width: 1920, height: 1080 }],
] as const)('a %s of %o is captured as %o', ([shareType, source, size]) => {
  expect(captureSize(shareType, source, { width: 1920, height: 1080 })).toEqual(size);
});
