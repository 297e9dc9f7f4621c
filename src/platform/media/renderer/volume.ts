import type { Mixer, Source } from './types';

const LOUDEST = 255;
/** Decibels at which nothing is heard any more, and at which somebody speaks up. */
const SILENT = -55;
const LOUD = -10;

/** From 0 to 255, as people hear a level from 0 to 1: each step twice as loud as the last. */
export function volumeOf(level: number): number {
  const decibels = 20 * Math.log10(level);
  return Math.round(LOUDEST * Math.min(1, Math.max(0, (decibels - SILENT) / (LOUD - SILENT))));
}

export interface Speaker {
  /** A `mediaUid`, 0 for oneself. */
  uid: number;
  /** 0 to 255. */
  volume: number;
}

/** Reports how loud each sound of the mixer is, until the returned function is called. */
export function reportVolume(
  mixer: Mixer,
  sounds: () => [uid: number, sound: Source][],
  interval: number,
  report: (speakers: Speaker[]) => void,
): () => void {
  const look = () => report(sounds().map(([uid, sound]) => ({ uid, volume: volumeOf(mixer.levelOf(sound)) })));
  const timer = setInterval(look, interval);
  return () => clearInterval(timer);
}
