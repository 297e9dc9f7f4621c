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
  let isLost = false;
  const looks = setInterval(async () => {
    const devices = await navigator.mediaDevices.enumerateDevices();
    const wasLost = isLost;
    // Sound servers have loudspeakers even where there are none.
    isLost = !devices.some(({ kind }) => kind !== 'videoinput');
    if (isLost) line.send(SOUND_LOST);
    else if (wasLost) events.emit('back');
  }, LOOK);
  return () => clearInterval(looks);
}
