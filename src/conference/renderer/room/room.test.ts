import { beforeEach, expect, test } from 'vitest';
import { MEETING_CODE } from '@/platform/media/common/meetings';
import { failureText } from './joining';
import { HOST, RECORD, speakEnglish, testRoom } from './testing';

speakEnglish();

const WINDOW_CLOSES = ['delay', '3000'];

let { world, room, close, calls, start, raise, join } = testRoom();
beforeEach(() => void ({ world, room, close, calls, start, raise, join } = testRoom()));

test.each([
  ['the host', {}, { code: '11', enableMic: 1, enableCamera: 1 }],
  ['a guest', { userId: '2' }, { code: '22' }],
  ['those who meet by sound alone', { mediaType: 1 }, { enableCamera: 0 }],
])('%s joins with what is fitting', (_who, data, params) => {
  start(data);
  expect(calls.join).toHaveBeenCalledWith(expect.objectContaining(params));
});

test.each([
  [2001, "The meeting doesn't exist or you don't have access permission."],
  ['2005', '2005: Meeting ended.'],
  [2008, 'Meeting locked.'],
  [2009, 'The number of meetings or participants in this meeting has reached the limit.'],
  [2010, '2010: The meeting was interrupted.'],
  [5000, 'Orvane needs to be updated for you to use this feature.'],
  ['100001', 'Unable to join meeting. Please try again'],
  // A success that says nothing of the meeting.
  [0, 'Unable to join meeting. Please try again'],
])('whoever is refused with code %s reads why, and the window closes', (code, text) => {
  start();
  raise('onJoinConf', { code, msg: '' });
  expect([room.toast.isShown, room.toast.text]).toEqual([true, text]);
  expect(close.mock.calls).toEqual([WINDOW_CLOSES]);
});

test('every reason not to let somebody in has words of its own', () => {
  const { OK, TOO_EARLY, WAITING_ROOM, SHARING_TAKEN, REFUSED_WORDS, CODE_NEEDED } = MEETING_CODE;
  /** No end of the way in, or nothing that is said there. */
  const others: number[] = [OK, TOO_EARLY, WAITING_ROOM, SHARING_TAKEN, REFUSED_WORDS, CODE_NEEDED];
  const reasons = Object.values(MEETING_CODE).filter((code) => !others.includes(code));
  expect(reasons.filter((code) => failureText(code) === failureText(100_001))).toEqual([]);
});

test('whose access token is too old joins with a new one; who gets none reads that joining failed', async () => {
  start({ userId: '2' });
  room.joining.enter('99');
  raise('onJoinConf', { code: 401, msg: '' });
  await expect.poll(() => calls.join.mock.calls.map(([{ code }]) => code as string)).toEqual(['22', '99', '99']);
  expect(close).not.toHaveBeenCalled();
  raise('onJoinConf', { code: 401, msg: '' });
  expect([room.toast.text, close.mock.calls]).toEqual(['401: Authentication failed.', [WINDOW_CLOSES]]);
});

test('whoever comes before the host waits, or enters with the code of the host', () => {
  start({ userId: '2' });
  const joined = () => calls.join.mock.calls.map(([{ code, enableCamera }]) => [code, enableCamera]);
  raise('onJoinConf', { code: 2007, msg: '' });
  expect([room.joining.isShowJoinConfWin, room.joining.isShowPwdTips]).toEqual([true, false]);
  room.joining.enter('99');
  expect(room.joining.isShowJoinConfWin).toBe(false);
  raise('onJoinConf', { code: 2006, msg: '' });
  expect([room.joining.isShowJoinConfWin, room.joining.isShowPwdTips]).toEqual([true, true]);

  room.joining.waitForHost();
  // The server tells of the host only those who came with a code that is right.
  raise('onJoinConf', { code: 2007, msg: '' });
  expect([room.joining.isShowJoinConfWin, room.joining.isWaitingRoom]).toEqual([false, true]);
  room.joining.localCameraStatus = 0;
  raise('onChairmanJoin');
  // A guest is let in later still.
  raise('onJoinWaitingRoom');
  expect(room.joining.isWaitingRoom).toBe(true);
  raise('onAgreeJoinConf', { agree: true });
  expect(room.joining.isWaitingRoom).toBe(false);
  expect(joined()).toEqual([['22', 1], ['99', 1], ['22', 1], ['22', 0], ['22', 0]]);
  expect(close).not.toHaveBeenCalled();
});

test.each([
  ['onLeaveConf', 0, 'The meeting has ended.'],
  ['onLeaveConf', 4, "You've been removed from the meeting."],
  ['onLeaveConf', 5, 'Network error. Check your network settings.'],
  ['onWsReconnecting', 6, 'Network error. Check your network settings.'],
])('after %s (%i) the person reads why the meeting is over', (event, value, text) => {
  join();
  raise('onWsReconnecting', 5);
  expect(close).not.toHaveBeenCalled();
  // A host who has thought of it, and then not done it, doesn't end the meeting for the others.
  room.leaving.exitRequested();
  raise(event, value);
  expect(room.toast.text).toBe(text);
  expect(room.leaving.isShowExitWin).toBe(false);
  expect(calls.leaveConference).toHaveBeenCalledWith(false, expect.anything());
  expect(close.mock.calls).toEqual([WINDOW_CLOSES]);
});

test('the window closes without a question before the meeting is joined, and without the network', () => {
  start();
  room.leaving.exitRequested();
  expect(close).toHaveBeenLastCalledWith('wait', 'before-close-conference-window');
  raise('onJoinConf', { code: 0, result: { conferenceId: '5' } });
  room.leaving.exitRequested();
  expect([close.mock.calls.length, room.leaving.isShowExitWin]).toEqual([1, true]);
  world.isOnline = false;
  room.leaving.clickOpenExitWinBtn();
  expect(close).toHaveBeenLastCalledWith('directly');
  expect(calls.leaveConference).not.toHaveBeenCalled();
});

test('who leaves is shown as neither heard nor seen at once; only who meant to end the meeting for all reads that it failed', () => {
  for (const endsForAll of [false, true]) {
    join();
    close.mockClear();
    calls.leaveConference.mockImplementation(() => undefined);
    room.leaving.confirmExit(endsForAll);
    expect(room.people.localUserMediaInfo).toMatchObject({ mic: 0, camera: 0 });
    // The window closes by itself.
    room.leaving.exitRequested();
    expect([room.leaving.isShowExitWin, close.mock.calls]).toEqual([false, []]);
    calls.leaveConference.mock.lastCall![1]({ code: '100001' });
    expect([room.toast.text, close.mock.calls]).toEqual(endsForAll ? ['Operation failed.', [WINDOW_CLOSES]] : ['', [['directly']]]);
  }
});

test('while the meeting is locked the host reads that nobody is let in', () => {
  join();
  calls.agreeWaitingUsers.mockImplementation((_users, _decision, done) => done({ code: 2008, msg: '' }));
  room.waitingList.decide([], true);
  expect(room.toast.text).toBe('Meeting locked.');
});

test('a camera that the person has switched off stays off when the screen is unlocked', () => {
  join();
  const switched = () => calls.muteCamera.mock.calls.map(([{ enableCamera }]) => enableCamera as number);
  room.devices.screenLocked(true);
  room.devices.screenLocked(false);
  room.devices.screenLocked(false);
  expect(switched()).toEqual([0, 1]);
  room.devices.screenLocked(true);
  room.devices.cameraself(0);
  room.devices.screenLocked(false);
  expect(switched()).toEqual([0, 1, 0, 0]);
});

test('nothing is seen of somebody whose picture stands still', () => {
  join();
  expect(room.people.localUserMediaInfo).toMatchObject({ nickname: '10***01', camera: 1 });
  raise('onUserOffLine', { uid: 7 });
  raise('onUserJoin', []);
  expect(room.people.originUserList).toMatchObject([{ camera: 0 }]);
  raise('onUserUpdate', [RECORD]);
  expect(room.people.originUserList).toMatchObject([{ camera: 1 }]);
});

test('whose camera or microphone is missing, taken or pulled out reads so', () => {
  join();
  const [noMicrophone, noCamera] = ['microphone', 'camera'].map((device) => `Check if the ${device} is occupied or damaged.`);
  for (const name of ['mute', 'muteCamera'] as const) calls[name].mockImplementation((_request, done) => done({ code: '100002', msg: '' }));
  room.devices.cameraself(1);
  expect(room.toast.text).toBe(noCamera);
  room.devices.muteself(1);
  expect(room.toast.text).toBe(noMicrophone);
  raise('onDevicesFailed', ['microphone', 'camera']);
  expect(room.toast.text).toBe(`${noMicrophone}\n${noCamera}`);
  world.cameras = [];
  room.devices.cameraself(1);
  expect(room.toast.text).toBe('No camera detected.');
});

test('the two who speak loudest are told, each once', () => {
  join();
  const [ann, bob] = [{ ...HOST, volume: 200 }, { userId: 'bob', deviceId: 'pc', volume: 60 }];
  raise('onAudioVolumeIndication', { speakers: [ann, bob] });
  expect([ann, bob, { userId: 'eve', deviceId: 'pc' }].map(room.speakers.volumeOf)).toEqual([200, 60, 0]);
  raise('onAudioVolumeIndication', { speakers: [ann, ann, bob] });
  expect(room.speakers.secondCurrentSpeaker).toBeUndefined();
  raise('onAudioVolumeIndication', { speakers: [] });
  expect(room.speakers.maxCurrentSpeaker).toBeUndefined();
});

test('figures are collected while they are looked at, of whatever comes', () => {
  join();
  const { netQuality } = room;
  const report = (uid: number, receivedBitrate: number) => raise('onRemoteAudioStats', { states: { uid, receivedBitrate } });
  report(7, 30);
  netQuality.showNetQualityWin();
  expect(netQuality.remoteAudioStats).toEqual([]);
  for (const [uid, bitrate] of [[7, 30], [8, 30], [7, 32]] as const) report(uid, bitrate);
  expect(netQuality.remoteAudioStats).toEqual([{ uid: 7, receivedBitrate: 32 }]);
  report(7, 0);
  expect(netQuality.remoteAudioStats).toEqual([]);

  for (const encodedFrameHeight of [360, 720, 180]) raise('onLocalVideoStats', { states: { encodedFrameHeight } });
  expect(netQuality.localVideoStats).toEqual({ encodedFrameHeight: 720 });
});

test.each([
  [1, [[640, 360, 0, 0], [360, 640, 0, 1], [640, 360, 270, 0]], 720],
  // Another media engine, which says how cameras are held, and tells of each picture once.
  [0, [[640, 360, 0, 0], [360, 640, 180, 0], [640, 360, 270, 1], [640, 360, 90, undefined]], 180],
])('with media engine %i pictures are shown as it tells of them', (provider, pictures, height) => {
  join(provider);
  for (const [width, height, rotation, mode] of pictures) {
    calls.setupViewContentMode.mockClear();
    raise('onVideoSizeChanged', { uid: 7, width, height, rotation });
    expect(calls.setupViewContentMode.mock.lastCall?.[1]).toBe(mode);
  }
  room.netQuality.showNetQualityWin();
  for (const encodedFrameHeight of [360, 720, 180]) raise('onLocalVideoStats', { states: { encodedFrameHeight, sentBitrate: 9 } });
  expect(room.netQuality.localVideoStats?.encodedFrameHeight).toBe(height);
});

test('a shared screen has figures of its own', () => {
  world.users = [{ ...RECORD, shareState: 1 }];
  join();
  const { netQuality } = room;
  netQuality.showNetQualityWin();
  const own = { encodedFrameHeight: 1080, sentBitrate: 900 };
  for (const [states, type] of [[own, 1], [{ encodedFrameHeight: 360, sentBitrate: 9 }, 0]]) raise('onLocalVideoStats', { states, type });
  expect(netQuality.localVideoStats).toEqual(own);
  for (const [height, type] of [[1080, 1], [360, 0]]) raise('onRemoteVideoStats', { states: { uid: 7, height, receivedBitrate: 9 }, type });
  expect(netQuality.remoteVideoStats.map((each) => each.height)).toEqual([360, 1080]);
});
