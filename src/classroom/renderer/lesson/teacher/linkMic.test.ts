/*
 * Plays a tutor's side of a lesson with one student, '7', against a test room. Each test queues
 * the room's answers or raises its events, acts through the object from createTeacherLinkMic, and
 * then compares the store, the toasts, the dialogs and the calls that reached the room. The mocks
 * write to shared lists, so these are emptied before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { nextTick } from 'vue';
import { i18n } from '@/langs';
import type { LiveParticipant } from '@/platform/media/renderer/liveCast';
import { useClassroomStore } from '../../server/store';
import type { ImHandler } from '../live/imHandler';
import { followStage } from '../live/stage';
import { testLesson, type TestLive } from '../live/testing';
import { createTeacherLinkMic, type TeacherLinkMic } from './linkMic';

/**
 * Vitest lifts vi.mock above the imports, so whatever the mock factories use has to be made in
 * vi.hoisted.
 */
const { told, asked, answer } = vi.hoisted(() => ({ told: [] as string[], asked: [] as string[], answer: { isYes: true } }));
vi.mock('@/ui/toast', () => ({ toast: (text: string) => told.push(text) }));
vi.mock('../../components/alertDialog', () => ({
  $alertDialog: async ({ alertText }: { alertText: string }) => {
    asked.push(alertText);
    // The code under test takes a rejected dialog as the tutor's no.
    if (!answer.isYes) throw new Error('cancel');
  },
}));

let room: TestLive;
let linkMic: TeacherLinkMic;
let store: ReturnType<typeof useClassroomStore>;
const sendCustomMsg = vi.fn();

const mei = {
  participantId: '7',
  askStatus: 'disconnect',
  extensions: { _nickname_media_service_: 'Mei', _imageUrl_media_service_: '' },
} as LiveParticipant & { askStatus: 'disconnect' };
const statusOf = () => store.msgStudentList[0]!.askStatus;

beforeEach(async () => {
  const lesson = await testLesson();
  ({ room, store } = lesson);
  for (const list of [told, asked]) list.length = 0;
  sendCustomMsg.mockClear();
  answer.isYes = true;
  // A copy, so that a status written to the list entry can't reach mei and the next test.
  store.msgStudentList = [{ ...mei }];
  lesson.make(followStage);
  linkMic = lesson.make(() => createTeacherLinkMic(room.live, { sendCustomMsg } as unknown as ImHandler));
  // Vitest runs a function returned from beforeEach as the cleanup after the test.
  return lesson.end;
});

/**
 * The room's report about the student: 1 brings them onto the stage, 0 takes them off it.
 */
const comes = (linkMicResult: 0 | 1, micState: 0 | 1 = 1) =>
  room.raise('onReportLinkMicStatusNotify', {
    code: 0,
    result: { linkMicParticipantId: '7', nickname: 'Mei', mediaUid: 3, micState, cameraState: 1, linkMicResult },
  });
/**
 * The first menu entry invites only while the student isn't connected; for a connected one the
 * same entry hangs up.
 */
const call = () => linkMic.actionsFor(store.msgStudentList[0]!)[0]!.run();

test('nobody waits longer than half a minute for a student who says nothing', async () => {
  await call();
  expect(statusOf()).toBe('wait');
  expect(linkMic.actionsFor(store.msgStudentList[0]!)[0]!.isDisabled).toBe(true);
  // The countdown starts once the room has taken the invitation, which is why the call is awaited
  // first.
  vi.advanceTimersByTime(30_000);
  expect(statusOf()).toBe('disconnect');
  await call();
  // Now the student is on the stage when the countdown ends, so giving up must leave the status
  // alone.
  comes(1);
  vi.advanceTimersByTime(30_000);
  expect(statusOf()).toBe('connected');
});

test.each([
  { maxLinkMicLimit: 6, limit: 6 },
  { maxLinkMicLimit: 0, limit: 8 },
])('a full stage that says $maxLinkMicLimit holds $limit', async ({ maxLinkMicLimit, limit }) => {
  // The limit travels as JSON text in msg. A limit below 1 is ignored, so the second row ends with
  // the store's own 8.
  room.answers.inviteLinkMic = [{ code: 3002, msg: JSON.stringify({ maxLinkMicLimit }) }];
  await call();
  expect([store.maxAllowConnections, statusOf(), told]).toEqual([limit, 'disconnect', [i18n.t('KVT_Liveportal_ConnectionNum', [limit])]]);
});

test('a hand stays up while it can not be accepted, and goes with the answer', async () => {
  room.raise('onApplyLinkMicNotify', { code: 0, result: { applyParticipant: mei } });
  // The first refusal isn't the one that means the hand has gone down, so the entry stays and can
  // be accepted again.
  room.answers.applyLinkMicAnswer = [{ code: 100_001 }, { code: 0 }];
  await linkMic.handUp(store.raisehandContainer[0]!);
  expect(store.raisehandContainer).toHaveLength(1);
  await linkMic.handUp(store.raisehandContainer[0]!);
  expect(store.raisehandContainer).toEqual([]);
});

test('the room keeps only what it has taken: a refused "mute all" goes back, and an empty stage mutes nobody', async () => {
  comes(1);
  room.answers.muteAll = [{ code: 500 }, { code: 0 }];
  // Not awaited yet: the switch flips before the room answers, and goes back when the answer is a
  // refusal.
  const muting = linkMic.toggleMuteAll();
  expect(linkMic.allMuteAudio.value).toBe(true);
  await muting;
  expect([linkMic.allMuteAudio.value, room.called('businessStatesChanged')]).toEqual([false, []]);
  await linkMic.toggleMuteAll();
  comes(0);
  // The watcher on the number of students runs only after the current tick.
  await nextTick();
  // The 0 comes from the mute that was accepted, the 1 from the stage becoming empty. The refused
  // attempt has sent nothing.
  expect(room.called('businessStatesChanged')).toMatchObject([[{ muteAllStatus: 0 }], [{ muteAllStatus: 1 }]]);
});

test('the tutor reads that nobody was disconnected', async () => {
  comes(1);
  // Hanging up doesn't touch the stage by itself, so the second try still finds the student there.
  // It succeeds silently, which leaves one message.
  room.answers.abortLinkMic = [{ code: 100_001 }, { code: 0 }];
  await linkMic.hangUpAll();
  await linkMic.hangUpAll();
  expect(told).toEqual([i18n.t('KVT_Liveportal_stuOpeError')]);
});

test('only who was called has something to say about missing devices, and says it once', async () => {
  const lacks = async (devicetype: number) => {
    store.updateMissDeviceType({ type: 1, userid: '7', devicetype });
    // Lets the watcher and the promises behind the dialog finish before anything is checked.
    await vi.advanceTimersByTimeAsync(0);
  };
  await lacks(2);
  expect(asked).toEqual([]);
  await call();
  await lacks(2);
  expect(asked).toEqual([i18n.t('KVT_Liveportal_Examine', ['Mei'])]);
  expect(sendCustomMsg).toHaveBeenCalledWith({ command: 'forceagree', userId: '7' });
  answer.isYes = false;
  await lacks(1);
  // The earlier notice used up the call, so this one is dropped without a question.
  expect(asked).toHaveLength(1);
  await call();
  await lacks(1);
  expect([statusOf(), room.called('abortLinkMic')]).toEqual(['disconnect', [[{ linkMicParticipantIds: ['7'] }]]]);
});
