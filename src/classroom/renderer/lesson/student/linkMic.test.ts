import { beforeEach, expect, test, vi } from 'vitest';
import { ACCOUNT } from '@/framework/common/account';
import { injector } from '@/framework/renderer';
import { i18n } from '@/langs';
import { useClassroomStore } from '../../server/store';
import type { ImHandler } from '../live/imHandler';
import { followStage } from '../live/stage';
import { testLesson, type TestLive } from '../live/testing';
import { createStudentLinkMic, type StudentLinkMic } from './linkMic';

const { told } = vi.hoisted(() => ({ told: [] as string[] }));
vi.mock('@/ui/toast', () => ({ toast: (text: string) => told.push(text) }));
vi.mock('../../components/alertDialog', () => ({ $alertDialog: async () => 'confirm' }));
vi.mock('../../components/personalMark', () => ({ personalMark: () => ({ isSet: async () => true }) }));

let room: TestLive;
let linkMic: StudentLinkMic;
let store: ReturnType<typeof useClassroomStore>;
const sendCustomMsg = vi.fn();

beforeEach(async () => {
  const lesson = await testLesson();
  ({ room, store } = lesson);
  injector.get(ACCOUNT)!.setAttrs({ userInfo: { userId: '7' } });
  told.length = 0;
  sendCustomMsg.mockClear();
  store.roomLiveStatus = { startTime: '2027-01-01T10:00:00Z' };
  lesson.make(followStage);
  linkMic = lesson.make(() => createStudentLinkMic(room.live, { sendCustomMsg } as unknown as ImHandler));
  return lesson.end;
});

const settle = () => vi.advanceTimersByTimeAsync(0);
const accepted = async () => {
  room.raise('onApplyLinkMicResultNotify', { code: 0, result: { applyLinkMicResult: true } });
  await settle();
};
const comes = (linkMicResult: 0 | 1) => {
  const devices = { micState: linkMicResult, cameraState: linkMicResult };
  const result = { linkMicParticipantId: '7', nickname: 'Mei', mediaUid: 3, linkMicResult, ...devices };
  room.raise('onReportLinkMicStatusNotify', { code: 0, result });
};

test('a hand goes up once in three seconds, and a failure after the tutor has said yes is told', async () => {
  await linkMic.toggleHand();
  expect([linkMic.state.isHandUp, room.called('applyLinkMic').length]).toEqual([true, 1]);
  await linkMic.toggleHand();
  await linkMic.toggleHand();
  expect([linkMic.state.isHandUp, room.called('applyLinkMic').length, told.at(-1)]).toEqual([false, 1, i18n.t('KVT_Liveportal_stuNotHandAlways')]);
  vi.advanceTimersByTime(3000);
  await linkMic.toggleHand();
  room.answers.startLinkMic = [{ code: 403 }, { code: 0 }];
  await accepted();
  expect([linkMic.state.isHandUp, told.at(-1)]).toEqual([false, i18n.t('KVT_Liveportal_ApplyLinkMicFailed')]);
  vi.advanceTimersByTime(3000);
  await linkMic.toggleHand();
  await accepted();
  expect([linkMic.state.isHandUp, told.at(-1)]).toEqual([false, i18n.t('KVT_Liveportal_TeacherAgreeRiseHand')]);
});

test('the tutor decides about a student without a microphone, and takes nobody who was not called', async () => {
  room.devices.getAudioRecordingDevices = 0;
  store.forceagreeStatus = true;
  await settle();
  expect(room.called('startLinkMic')).toEqual([]);
  await accepted();
  expect(sendCustomMsg).toHaveBeenCalledWith({ command: 'missdevice', devicetype: 1, teacherId: '' });
  expect(room.called('startLinkMic')).toEqual([]);
  store.forceagreeStatus = true;
  await settle();
  expect(room.called('startLinkMic')).toMatchObject([[{ enableCamera: true, enableMic: false }]]);
  await linkMic.toggleHand();
  await accepted();
  expect(linkMic.state.isHandUp).toBe(true);
  const read = told.length;
  room.raise('onAbortLinkMicNotify', { code: 0, result: undefined });
  await settle();
  expect([linkMic.state.isHandUp, told.length]).toEqual([false, read]);
});

test('the tutor switches the microphone of those on the stage, and of nobody else', async () => {
  const mutes = (enableMic: 0 | 1) => room.raise('onControlLiveMicNotify', { code: 0, result: { enableMic } });
  mutes(0);
  mutes(1);
  expect(room.called('enableLocalAudioStream')).toEqual([]);
  comes(1);
  mutes(0);
  await settle();
  room.raise('onControlParticipantMicNotify', { code: 0, result: { enableMic: 1 } });
  await settle();
  expect(room.called('enableLocalAudioStream')).toEqual([[0], [1]]);
  expect(told.at(-1)).toBe(i18n.t('KVT_Liveportal_TeaAudioOn'));
  comes(0);
  expect([store.mute, store.videoMute, store.linkMicStatus]).toEqual([true, true, false]);
});
