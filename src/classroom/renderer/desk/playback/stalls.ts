/** Only so many seconds at the beginning of a recording may have gaps. */
const BEGINNING = 20;
/** A video that is loaded so many seconds ahead will play. */
const ENOUGH = 5;

type Playing = Pick<HTMLVideoElement, 'buffered' | 'currentTime' | 'duration' | 'paused'>;

/** Skips the gap in which a video's beginning may hang: after some `patience`, a second further each second. */
export function createStallGuard(video: () => Playing, patience: number) {
  let timer: ReturnType<typeof setInterval> | undefined;

  function stop(): void {
    clearInterval(timer);
    timer = undefined;
  }

  return {
    stop,
    start(position: number): void {
      if (timer || position > BEGINNING) return;
      let waited = 0;
      let next = position;
      timer = setInterval(() => {
        if (waited++ <= patience) return;
        const playing = video();
        const { buffered, currentTime, duration, paused } = playing;
        const loaded = buffered.length ? buffered.end(0) : 0;
        if (paused || (loaded && loaded - currentTime <= ENOUGH) || !(++next < duration)) stop();
        else playing.currentTime = next;
      }, 1000);
    },
  };
}
