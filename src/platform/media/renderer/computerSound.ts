import { Events } from '@/platform/runtime/common/events';
import type { PageRuntime } from '@/platform/runtime/renderer/types';
import { COMPUTER_SOUND, HAS_COMPUTER_SOUND, HEAR_COMPUTER } from '../common/computerSound';
import type { ComputerSound, MediaLogger } from './types';

/** Milliseconds until the browser has noticed the new device. */
const PATIENCE = 5000;

/** Opens the device as soon as it is there. Any other one would let people be heard who are muted. */
async function listen(): Promise<MediaStreamTrack> {
  const { mediaDevices } = navigator;
  const ended = AbortSignal.timeout(PATIENCE);
  for (;;) {
    const changed = new Promise((resolve, reject) => {
      mediaDevices.addEventListener('devicechange', resolve, { once: true });
      ended.addEventListener('abort', () => reject(ended.reason as Error));
    });
    // It is asked for only while it isn't there.
    changed.catch(() => undefined);
    const device = (await mediaDevices.enumerateDevices()).find(({ label }) => label === COMPUTER_SOUND);
    if (device) {
      // The browser takes out what it plays itself: nobody hears their own voice come back.
      const audio = { deviceId: { exact: device.deviceId }, echoCancellation: true, noiseSuppression: false, autoGainControl: false };
      return (await mediaDevices.getUserMedia({ audio })).getAudioTracks()[0]!;
    }
    await changed;
  }
}

export function openComputerSound(line: Pick<PageRuntime, 'ask'>, log: MediaLogger): ComputerSound {
  const changes = new Events<{ change: [] }>(reportError);
  let track: MediaStreamTrack | undefined;
  let isLent = false;
  let tries = 0;
  let work: Promise<unknown> = Promise.resolve();

  const take = (next?: MediaStreamTrack) => {
    if (next === track) return;
    track?.stop();
    track = next;
    changes.emit('change');
  };
  /** One after the other, so that the last wish holds. */
  const lend = (on: boolean): Promise<boolean> => {
    isLent = on;
    const done = work.then(() => line.ask(HEAR_COMPUTER, on)).catch(() => false);
    work = done;
    return done;
  };

  return {
    get track() {
      return track;
    },
    onChange: (listener) => changes.on('change', listener),
    isThere: () => line.ask(HAS_COMPUTER_SOUND).catch(() => false),
    async turn(on) {
      const turn = ++tries;
      if (!on) {
        take();
        return !isLent || lend(false);
      }
      if (!(await lend(true))) return false;
      try {
        const heard = await listen();
        if (turn !== tries) {
          heard.stop();
          return true;
        }
        heard.addEventListener('ended', () => heard === track && take());
        take(heard);
        return true;
      } catch (error) {
        log.error("Nothing comes of the computer's sound:", error);
        if (turn === tries) void lend(false);
        return false;
      }
    },
  };
}
