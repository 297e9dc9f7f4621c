import type { VolumeIndication } from '@/platform/media/renderer/liveCast';

const LOUDEST = 255;
/** Up to here nobody speaks. */
const QUIET = 12;
const MOST_SPEAKERS = 2;

/** How loud the two loudest are, from 0 to 100, by their `uid`. */
export function speakersIn({ speakers }: VolumeIndication): Map<number, number> {
  const loud = speakers.filter(({ volume }) => volume > QUIET).toSorted((a, b) => b.volume - a.volume);
  return new Map(loud.slice(0, MOST_SPEAKERS).map(({ uid, volume }) => [uid, Math.trunc((volume / LOUDEST) * 100)]));
}
