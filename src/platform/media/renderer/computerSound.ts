import { Events } from '@/platform/runtime/common/events';
import type { PageRuntime } from '@/platform/runtime/renderer/types';
import { COMPUTER_SOUND, HEAR_COMPUTER, SPEAKERS } from '../common/computerSound';
import type { ComputerSound, MediaLogger } from './types';

/** Milliseconds until the browser has noticed the new device. */
const PATIENCE = 5000;
/**
 * How often it is asked which devices there are, in milliseconds: it tells of changes only then. Other speakers chosen among
 * those that are there are no change for it; the sound server is asked for them.
 */
const LOOK = 1000;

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
  let looks: ReturnType<typeof setInterval> | undefined;
  let speakers = '';
  const speakersOfNow = () => line.ask(SPEAKERS).catch(() => '');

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

  // The sound server moves what is open as devices come and go, a microphone in this one's place among them.
  const follow = () => void sound.turn(true);
  const watch = (on: boolean) => {
    clearInterval(looks);
    navigator.mediaDevices.removeEventListener('devicechange', follow);
    if (!on) return;
    looks = setInterval(async () => {
      const turn = tries;
      void navigator.mediaDevices.enumerateDevices();
      if ((await speakersOfNow()) !== speakers && turn === tries) follow();
    }, LOOK);
    navigator.mediaDevices.addEventListener('devicechange', follow);
  };

  const sound: ComputerSound = {
    get track() {
      return track;
    },
    onChange: (listener) => changes.on('change', listener),
    isThere: async () => (await speakersOfNow()) !== '',
    async turn(on) {
      const turn = ++tries;
      // It may be a microphone by now, and the browser would give the same one again.
      take();
      if (!on) {
        watch(false);
        return !isLent || lend(false);
      }
      const now = speakersOfNow();
      if (!(await lend(true))) return false;
      speakers = await now;
      try {
        const heard = await listen();
        if (turn !== tries) {
          heard.stop();
          return true;
        }
        heard.addEventListener('ended', () => heard === track && take());
        take(heard);
        watch(true);
        return true;
      } catch (error) {
        log.error("Nothing comes of the computer's sound:", error);
        if (turn === tries) {
          watch(false);
          void lend(false);
        }
        return false;
      }
    },
  };
  return sound;
}
