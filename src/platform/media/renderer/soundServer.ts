import type { Dispose } from '@/platform/runtime/common/channel';
import { Events } from '@/platform/runtime/common/events';
import type { PageRuntime } from '@/platform/runtime/renderer/types';
import { SOUND_LOST } from '../common/computerSound';

/** Milliseconds between two looks. */
const LOOK = 2000;

const events = new Events<{ back: [] }>(console.error);

/** The sound server has been restarted, and there are devices again: what was open or played is silent until it begins anew. */
export const onSoundBack = (listener: () => void): Dispose => events.on('back', listener);

/**
 * For pages in which people speak. The browser notices that a device has come or gone only when it's asked which there are. After
 * a restart of the sound server it finds none until the controller helps.
 */
export function watchSoundServer(line: Pick<PageRuntime, 'send'>): Dispose {
  /** Looks in a row that found none. */
  let misses = 0;
  const looks = setInterval(async () => {
    const devices = await navigator.mediaDevices.enumerateDevices();
    // Sound servers have loudspeakers even where there are none.
    const isThere = devices.some(({ kind }) => kind !== 'videoinput');
    if (isThere && misses) events.emit('back');
    misses = isThere ? 0 : misses + 1;
    // Each time after twice as many: some browsers can't reach the server at all, and no help changes that.
    if (Number.isInteger(Math.log2(misses))) line.send(SOUND_LOST);
  }, LOOK);
  return () => clearInterval(looks);
}
