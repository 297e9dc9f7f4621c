import { onScopeDispose } from 'vue';

/** Seconds that are left between a picture and the newest one after a jump. */
const JUMP = 1;

/**
 * Lets a live picture jump to the present when it is more than `latest` seconds behind, as after a sleep of the computer. It is
 * looked at every `pause` milliseconds. Less is caught up by the player, without losing a word.
 */
export function keepUp(video: HTMLVideoElement, { latest, pause }: { latest: number; pause: number }): void {
  const looks = setInterval(() => {
    const { buffered, currentTime } = video;
    const end = buffered.length && buffered.end(buffered.length - 1);
    if (end - currentTime > latest) video.currentTime = end - JUMP;
  }, pause);
  onScopeDispose(() => clearInterval(looks));
}
