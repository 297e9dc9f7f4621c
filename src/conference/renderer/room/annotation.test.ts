/*
 * Plays a meeting in which somebody else shares and lets Ann, whose device this is, draw. The
 * tests raise the media client's events in a fresh room, hand over what she does with the tools
 * through heed, and read the outcome from the recorded calls.
 */
import { beforeEach, expect, test } from 'vitest';
import type { UserMediaInfo } from '@/platform/media/renderer/conference';
import { RECORD, speakEnglish, testRoom } from './testing';

speakEnglish();

const ANN = { ...RECORD, userId: 'ann', userCombinedId: 'ann#pc', mediaUid: '9', nickname: 'Ann', role: 0 } as UserMediaInfo;
const RED = 0xff0000;
const GREEN = 0x06aa4b;

/**
 * 63 is 111111 in binary, so a mix-up with the number for owner or host would show.
 */
const permission = (otherPermission: number, allCanAnnotate = 1, annotateUserIds: string[] = []) => ({
  ownerPermission: 63,
  chairmanPermission: 63,
  otherPermission,
  permissionSettings: { allCanAnnotate, annotateUserIds },
});

let { world, room, windows, calls, raise, join } = testRoom();
beforeEach(() => {
  ({ world, room, windows, calls, raise, join } = testRoom());
  // The first one is the own device, and no host.
  world.users = [ANN, RECORD];
  join();
});

const started = (annotatePermission: object) =>
  raise('onStartShareAnnotation', { result: { annotationDoc: { annotatePermission, creator: RECORD.userId, creatorDeviceId: 'pc' } } });

test('while somebody lets the others draw, the picture fills the window and the tools stand beside it', () => {
  // Ann neither shares nor hosts, so the number for others counts: 17 becomes 010001.
  started(permission(17));
  expect(windows.show).toHaveBeenCalledWith('band', expect.anything(), expect.objectContaining({ annotaionPermission: '010001', closeRight: 0 }));
  expect([room.stage.isFullScreen, calls.drawAnnotation.mock.lastCall]).toEqual([true, [RED]]);
  room.annotation.heed('brush', { flag: 1, storageColor: GREEN, flagSelect: 1 });
  expect(calls.drawAnnotation.mock.lastCall).toEqual([GREEN]);

  room.annotation.heed('clear', { flag: 1, storageColor: GREEN, clearFlag: 0 });
  expect(calls.clearAnnotations.mock.lastCall![0]).toEqual({ clearType: 0 });
  room.annotation.heed('mouse', null);
  expect(calls.setMouseTransparent).toHaveBeenCalled();

  // Somebody who takes over, too.
  world.users = [{ ...ANN, shareState: 1 }, RECORD];
  raise('onUserShare', { result: world.users[0] });
  raise('onEndShareAnnotation');
  expect([room.stage.isFullScreen, windows.hide.mock.lastCall]).toEqual([false, ['band']]);
});

// 3 is 000011, where the right to erase everything wins and empty ids are sent. 1 is 000001, for
// Ann's own lines only. 0 allows neither, so no call is made.
test.each([
  [3, ['', '']],
  [1, [ANN.userId, ANN.deviceId]],
  [0, undefined],
])('with the rights %i the eraser is for %j', (rights, erased) => {
  started(permission(rights));
  room.annotation.heed('brush', { flag: 0, storageColor: '' });
  expect(calls.clearAnnotation.mock.lastCall).toEqual(erased);
});

// 0 leaves drawing to the host, 2 to the host and the listed people. Ann is no host, so her id has
// to be in the list.
test.each([
  [0, [], false],
  [2, ['somebody'], false],
  [2, [ANN.userId], true],
])('the tools are for those who may draw: %i %j', (allCanAnnotate, users, isOpen) => {
  started(permission(17, allCanAnnotate, users));
  expect(windows.show.mock.calls.some(([name]) => name === 'band')).toBe(isOpen);
});
