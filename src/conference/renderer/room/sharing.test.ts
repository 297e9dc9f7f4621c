import { beforeEach, expect, test, vi } from 'vitest';
import type { UserMediaInfo } from '@/platform/media/renderer/conference';
import { RECORD, speakEnglish, testRoom } from './testing';

speakEnglish();

const toast = vi.hoisted(() => vi.fn());
vi.mock('@/ui/toast', () => ({ toast }));

const OWN = { ...RECORD, shareMediaUid: '8', shareState: 0 } as UserMediaInfo;
const ANN = { ...OWN, userId: 'ann', userCombinedId: 'ann#pc', mediaUid: '9', shareMediaUid: '10', nickname: 'Ann', role: 0 } as UserMediaInfo;
const PLACE = { x: 100, y: 0, width: 1600, height: 900 };

let { world, room, windows, calls, raise, join } = testRoom();
beforeEach(() => {
  ({ world, room, windows, calls, raise, join } = testRoom());
  toast.mockClear();
  calls.getScreenDisplaysInfo.mockReturnValue([{ ...PLACE, displayId: PLACE }]);
  calls.getScreenWindowsInfo.mockReturnValue([{ ...PLACE, windowId: 5 }]);
  calls.enableLoopbackRecording.mockResolvedValue(0);
  calls.hasLoopback.mockResolvedValue(true);
  world.users = [OWN, ANN];
  join();
});

/** Somebody's screen is shared, or no longer. */
function say(user: UserMediaInfo, shareState: 0 | 1): void {
  world.users = world.users.map((each) => (each.mediaUid === user.mediaUid ? { ...each, shareState } : each));
  raise('onUserShare', { ...user, shareState });
}

/** The person chooses, and the server answers. */
function share(code: number | string = 0): void {
  room.sharing.ask();
  room.sharing.clickConfirmSharing();
  calls.startShare.mock.lastCall![1]({ code, msg: '' });
  if (!code) say(OWN, 1);
}

test('a screen is shared with a frame around it, and the sound only when it was chosen this time', () => {
  room.sharing.shareAudio = true;
  share();
  expect(calls.startShare.mock.lastCall![0]).toMatchObject({ shareType: 'screen', shareObject: { displayId: PLACE } });
  expect(windows.show).toHaveBeenCalledWith('box', PLACE, null);
  expect(windows.minimise).toHaveBeenCalled();
  expect(calls.enableLoopbackRecording).not.toHaveBeenCalled();

  room.sharing.stopShareSelf();
  calls.stopShare.mock.lastCall![0]({ code: '100001' });
  expect([windows.hide.mock.calls.length > 0, windows.bringBack.mock.calls.length, room.toast.text]).toEqual([true, 1, '']);
  expect(toast).not.toHaveBeenCalled();
});

test('a window has no frame, and its sound ends with it', () => {
  room.sharing.ask();
  room.sharing.turnTo('windows');
  room.sharing.shareAudio = true;
  room.sharing.clickConfirmSharing();
  calls.startShare.mock.lastCall![1]({ code: 0 });
  say(OWN, 1);
  expect(calls.startShare.mock.lastCall![0]).toMatchObject({ shareType: 'windows', shareObject: { windowId: 5 } });
  expect(windows.show).not.toHaveBeenCalledWith('box', expect.anything(), null);

  // Somebody else takes over.
  say(OWN, 0);
  expect(toast).toHaveBeenCalledExactlyOnceWith('Your screen is no longer being shared.');
  expect(calls.enableLoopbackRecording.mock.calls).toEqual([[true, null], [false, null]]);
  expect(windows.bringBack).toHaveBeenCalledOnce();
});

test('who shares a sound that nobody hears reads so', async () => {
  calls.enableLoopbackRecording.mockResolvedValue(-1);
  room.sharing.ask();
  room.sharing.shareAudio = true;
  room.sharing.clickConfirmSharing();
  calls.startShare.mock.lastCall![1]({ code: 0 });
  await vi.waitFor(() => expect(room.toast.text).toBe('Unable to share audio.'));
});

test.each([
  [2027, 'Somebody else has begun to share. Please try again later.'],
  [2014, ''],
  ['100002', 'Operation failed.'],
  ['100003', ''],
])('what ends with code %s changes nothing; the room says "%s"', (code, text) => {
  share(code);
  expect([room.toast.text, windows.minimise.mock.calls.length]).toEqual([text, 0]);
});

test('what has gone is not shared, nor anything else in its place', () => {
  calls.getScreenDisplaysInfo.mockReturnValue([]);
  room.sharing.ask();
  room.sharing.clickConfirmSharing();
  expect([calls.startShare.mock.calls.length, room.toast.text]).toEqual([0, 'Operation failed.']);
});

test('who would cut somebody off is asked first; the shared screen comes to the front, and goes again', () => {
  expect(room.stage.mainVideoMediaUid).toBe('9');
  say(ANN, 1);
  expect([room.stage.main, room.stage.tiles.map(({ uid }) => uid)]).toMatchObject([{ uid: '10', isShare: true }, ['10', '7', '9']]);
  room.sharing.ask();
  expect([room.sharing.isConfirming, room.sharing.isShowShareSelectorWin]).toEqual([true, false]);
  room.sharing.shareHandler();
  expect([room.sharing.isConfirming, room.sharing.isShowShareSelectorWin]).toEqual([false, true]);

  say(ANN, 0);
  expect([room.stage.main, room.stage.tiles.map(({ uid }) => uid)]).toMatchObject([{ uid: '9', isShare: false }, ['7']]);
});

test('nothing stands around a screen any more when the meeting is over', () => {
  share();
  raise('onLeaveConf', 0);
  expect([windows.hide.mock.calls.length > 0, windows.bringBack.mock.calls.length]).toEqual([true, 1]);
  expect(toast).not.toHaveBeenCalled();
});

test('whom the host invites chooses what to share, or declines', async () => {
  world.users = [{ ...OWN, role: 0 }, { ...ANN, role: 1 }];
  room.people.refresh();
  const answer = async (agrees: boolean) => {
    raise('onInviteShare', { userId: OWN.userId, deviceId: OWN.deviceId });
    expect(room.question.text).toBe('The host invited you to share your screen.');
    room.question.answer(agrees);
    await Promise.resolve();
  };
  await answer(false);
  await vi.waitFor(() => expect(calls.notifyAppData).toHaveBeenCalledOnce());
  expect([JSON.parse(calls.notifyAppData.mock.lastCall![1]).type, room.sharing.isShowShareSelectorWin]).toEqual([2, false]);
  await answer(true);
  await vi.waitFor(() => expect(room.sharing.isShowShareSelectorWin).toBe(true));
});
