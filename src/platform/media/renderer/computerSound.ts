import type { Dispose } from '@/platform/runtime/common/channel';
import { Events } from '@/platform/runtime/common/events';
import type { PageRuntime } from '@/platform/runtime/renderer/types';
import { COMPUTER_SOUND, HAS_COMPUTER_SOUND, HEAR_COMPUTER, SOUND_MOVED } from '../common/computerSound';
import { onSoundBack } from './soundServer';
import type { ComputerSound, MediaLogger } from './types';

/** Milliseconds until the browser has noticed the new device, and between two looks. */
const PATIENCE = 5000;
const PAUSE = 50;

/** Opens the device as soon as it is there. Any other one would let people be heard who are muted. */
async function listen(isWanted: () => boolean): Promise<MediaStreamTrack | undefined> {
  const { mediaDevices } = navigator;
  for (const end = Date.now() + PATIENCE; isWanted(); await new Promise((resolve) => setTimeout(resolve, PAUSE))) {
    const device = (await mediaDevices.enumerateDevices()).find(({ label }) => label === COMPUTER_SOUND);
    if (device) {
      // The browser takes out what it plays itself: nobody hears their own voice come back.
      const audio = { deviceId: { exact: device.deviceId }, echoCancellation: true, noiseSuppression: false, autoGainControl: false };
      return (await mediaDevices.getUserMedia({ audio })).getAudioTracks()[0]!;
    }
    if (Date.now() > end) throw new Error('The browser has not noticed the device');
  }
  return undefined;
}

export function openComputerSound(line: Pick<PageRuntime, 'ask' | 'on'>, log: MediaLogger): ComputerSound {
  const changes = new Events<{ change: [] }>(reportError);
  let track: MediaStreamTrack | undefined;
  /** There while it's on. */
  let ends: Dispose[] = [];
  /** Only the latest one counts. */
  let tries = 0;
  let work = Promise.resolve(true);

  const take = (next?: MediaStreamTrack) => {
    if (next === track) return;
    track?.stop();
    track = next;
    changes.emit('change');
  };

  function hear(): Promise<boolean> {
    const turn = ++tries;
    // It may come from a microphone by now.
    take();
    const isLatest = () => turn === tries;
    const open = async () => {
      if (isLatest() && !(await line.ask(HEAR_COMPUTER, true))) throw new Error('It is not lent');
      const heard = await listen(isLatest);
      if (isLatest()) take(heard);
      else heard?.stop();
      heard?.addEventListener('ended', () => heard === track && take());
      return true;
    };
    // One after the other: the browser gives what is open, or opening, a second time.
    work = work.then(open).catch((error: unknown) => {
      log.error("Nothing comes of the computer's sound:", error);
      return !isLatest();
    });
    return work;
  }

  return {
    get track() {
      return track;
    },
    onChange: (listener) => changes.on('change', listener),
    isThere: () => line.ask(HAS_COMPUTER_SOUND).catch(() => false),
    async turn(on) {
      if (on) {
        if (!ends.length) ends = [line.on(SOUND_MOVED, hear), onSoundBack(hear)];
        if (await hear()) return true;
      }
      if (!ends.length) return !on;
      for (const end of ends) end();
      ends = [];
      tries++;
      take();
      const isBack = await line.ask(HEAR_COMPUTER, false).catch(() => false);
      return isBack && !on;
    },
  };
}
