/*
 * Checks that picture settings stored from an earlier lesson lead to a blurred background at once,
 * before the stored picture has been dealt with.
 */
import { createPinia, setActivePinia } from 'pinia';
import { expect, test, vi } from 'vitest';
import { clientApiWorld } from '@/common/login/testing';
import { client, configStore } from '@/framework/renderer';
import { BACKGROUNDS_PATH } from '../../../common/files';
import { testLive } from '../live/testing';
import { createPictureSettings } from './pictureSettings';

vi.mock('@/platform/runtime/renderer', () => ({ runtime: {} }));

test("the room is hidden before the tutor can click, also while the last lesson's picture is still on its way", async () => {
  setActivePinia(createPinia());
  clientApiWorld();
  vi.spyOn(client, 'getService').mockReturnValue({} as never);
  const localPath = `${BACKGROUNDS_PATH}beach.png`;
  configStore().setItem('my.classroomBackground', { virtualType: 'replace', selectedIndex: 1, localPath }, false);
  const room = await testLive();
  // Deliberately not awaited: the blur has to be requested in the synchronous part of init, or the
  // next line finds no call.
  void createPictureSettings(room.live).init();
  expect(room.called('setBackgroundBlur')).toEqual([[true, expect.any(Number)]]);
});
