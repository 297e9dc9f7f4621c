import { beforeEach, expect, test } from 'vitest';
import type { UserMediaInfo } from '@/platform/media/renderer/conference';
import { HOST, RECORD, speakEnglish, testRoom } from './testing';

speakEnglish();

const ANN = { ...RECORD, userId: 'ann', userCombinedId: 'ann#pc', mediaUid: '9', nickname: 'Ann', role: 0, mic: 0, camera: 0 } as UserMediaInfo;
const BOB = { ...ANN, userId: 'bob', userCombinedId: 'bob#pc', mediaUid: '11', nickname: 'Bob' } as UserMediaInfo;
const HOST_RECORD = { ...RECORD, nickname: 'Eve' } as UserMediaInfo;

let { world, room, close, calls, raise, join } = testRoom();
beforeEach(() => void ({ world, room, close, calls, raise, join } = testRoom()));

/** The room as it is for the first of these people. */
function joinAs(...users: UserMediaInfo[]): void {
  world.users = users;
  join();
}

const NEEDS_HAND = 'You need to raise your hand first.';

test.each([
  [{}, {}, '', true],
  [{ mediaState: 0 }, {}, NEEDS_HAND, false],
  [{ mediaState: 0, raiseHands: 1 }, {}, "Hand raised. Wait for the host's permission.", false],
  [{}, { enableMic: 0, allowed: 0 }, NEEDS_HAND, false],
  [{ raiseHands: 1 }, { enableMic: 0, allowed: 0 }, "The host has locked participants' microphones.", false],
  [{}, { enableMic: 0, allowed: 1 }, '', true],
] as const)('a guest (%o) who would like to be heard, after %o, reads "%s"', (record, said, text, isHeard) => {
  joinAs({ ...ANN, ...record } as UserMediaInfo, HOST_RECORD);
  if ('enableMic' in said) raise('onAllMute', said);
  room.toast.text = '';
  calls.mute.mockClear();
  room.devices.muteself(1);
  expect([room.toast.text, calls.mute.mock.calls.length]).toEqual([text, isHeard ? 1 : 0]);
  room.devices.muteself(0);
  expect(calls.mute).toHaveBeenLastCalledWith({ targetUserId: 'self', enableMic: 0 }, expect.anything());
});

test('whom the host asks is heard after agreeing, whatever was said to all; the host reads who declines', async () => {
  joinAs(ANN, HOST_RECORD);
  raise('onAllMute', { enableMic: 0, allowed: 0 });
  expect(room.toast.text).toBe('All participants have been muted.');
  raise('onMuteUser', { enableMic: 1 });
  expect([room.question.isOpen, room.question.text]).toEqual([true, 'The host would like to enable your microphone.']);
  // The first question stays.
  raise('onOpenUserCamera', { enableCamera: 1 });
  room.question.answer(true);
  await expect.poll(() => calls.mute.mock.lastCall![0]).toEqual({ targetUserId: 'self', enableMic: 1 });
  expect(room.question.isOpen).toBe(false);

  raise('onOpenUserCamera', { enableCamera: 1 });
  room.question.answer(false);
  await expect.poll(() => calls.notifyAppData.mock.calls.length).toBe(1);
  const [hosts, data] = calls.notifyAppData.mock.lastCall!;
  expect(hosts).toEqual([HOST]);
  expect(calls.muteCamera).not.toHaveBeenCalled();

  for (const text of ['{', 'null', '{"type":3}']) raise('onNotifyAppData', { userId: HOST.userId, deviceId: 'pc', data: text });
  expect(room.toast.text).toBe('All participants have been muted.');
  raise('onNotifyAppData', { userId: HOST.userId, deviceId: 'pc', data });
  expect(room.toast.text).toBe('Eve declined.');
});

test('whoever loses the right to speak is neither heard nor seen; the host goes on speaking when all are muted', () => {
  joinAs({ ...ANN, mic: 1, camera: 1 }, HOST_RECORD);
  raise('onChangeMediaState', { mediaState: 0 });
  expect([calls.mute, calls.muteCamera].map(({ mock }) => mock.lastCall![0])).toMatchObject([{ enableMic: 0 }, { enableCamera: 0 }]);

  joinAs(HOST_RECORD, ANN);
  calls.mute.mockClear();
  raise('onAllMute', { enableMic: 0, allowed: 0 });
  room.devices.muteself(1);
  expect(calls.mute.mock.calls.map(([{ enableMic }]) => enableMic as number)).toEqual([1]);
});

test.each([
  ['takes it from one for another', [0, 0], ['bob', 0, 'ann', 1], 'Ann can now speak.'],
  ['gives it back when the other one can\'t have it', [0, 2009, 0], ['bob', 0, 'ann', 1, 'bob', 1], 'Operation failed.'],
  ['changes nothing when it can\'t be taken', [403], ['bob', 0], 'Operation failed.'],
  ['changes nothing when the other one has left', [], [], 'Operation failed.'],
])('the host who moves the right to speak %s', async (_what, codes, expected, text) => {
  const silent = { ...ANN, mediaState: 0 } as UserMediaInfo;
  joinAs(HOST_RECORD, silent, BOB);
  calls.setUserMediaState.mockImplementation((_user, _device, _state, done) => done({ code: codes.shift() }));
  const asked = room.hosting.mute(silent);
  expect(room.question.text).toMatch(/^Ann will have to switch places/);
  room.question.answer(true);
  await asked;
  expect([room.hosting.isShowReplaceSpeakerWin, calls.mute.mock.calls.length]).toEqual([true, 0]);
  // Ann has left, and nothing is asked of the server.
  if (!codes.length) joinAs(HOST_RECORD, BOB);
  await room.hosting.replaceSpeaker(BOB);
  expect(calls.setUserMediaState.mock.calls.flatMap(([user, , state]) => [user, state] as unknown[])).toEqual(expected);
  expect([room.toast.text, room.hosting.isShowReplaceSpeakerWin]).toEqual([text, false]);
});

test('what the server refuses is told, and nothing looks done', () => {
  joinAs(ANN, HOST_RECORD);
  for (const name of ['raiseHand', 'lockConference'] as const) calls[name].mockImplementation((_value, done) => done({ code: 403, msg: '' }));
  for (const attempt of [room.wishes.clickRaiseHand, room.hosting.lockConference]) {
    room.toast.text = '';
    attempt();
    expect(room.toast.text).toBe('Operation failed.');
  }
  expect(room.people.localUserMediaInfo!.raiseHands).toBe(0);
});

test('everybody sees large whom the host shows, until that ends', () => {
  joinAs(ANN, HOST_RECORD, BOB);
  const show = (user: UserMediaInfo, lock: 0 | 1) => {
    raise('onLockScreen', { lock, userCombinedId: user.userCombinedId });
    return [room.stage.mainVideoMediaUid, room.toast.text];
  };
  expect(room.stage.mainVideoMediaUid).toBe(HOST_RECORD.mediaUid);
  expect(show(BOB, 1)).toEqual([BOB.mediaUid, 'Bob is broadcasting.']);
  expect(show(ANN, 1)).toEqual([ANN.mediaUid, 'You are broadcasting.']);
  expect(show(BOB, 1)).toEqual([BOB.mediaUid, 'Bob is broadcasting instead of you.']);
  expect(show(BOB, 0)).toEqual([HOST_RECORD.mediaUid, 'Bob is no longer broadcasting.']);
});

test('whoever is made host reads by whom; who is removed reads so and leaves, the others stay', () => {
  joinAs(ANN, HOST_RECORD, BOB);
  world.users = [{ ...ANN, role: 1 }, { ...HOST_RECORD, role: 0 }, BOB];
  raise('onUserUpdate', world.users.slice(0, 2));
  raise('onTransferChairman', { chairmanId: 'ann', chairmanDeviceId: 'pc', userCombinedId: 'ann#pc' });
  expect([room.toast.text, room.people.localUserMediaInfo!.role]).toEqual(['Eve made you the host.', 1]);

  world.users = world.users.slice(0, 2);
  raise('onUserKickOut', [BOB]);
  expect([room.people.originUserList.length, close.mock.calls.length]).toEqual([2, 0]);
  raise('onUserKickOut', [ANN]);
  expect([room.toast.text, close.mock.calls]).toEqual(["You've been removed from the meeting.", [['delay', '3000']]]);
});
