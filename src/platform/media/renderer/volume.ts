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

/** Reports the volume of the own microphone until the returned function is called. */
export function reportVolume(mixer: Mixer, microphone: Source, interval: number, report: (volume: number) => void): () => void {
  const timer = setInterval(() => report(volumeOf(mixer.levelOf(microphone))), interval);
  return () => clearInterval(timer);
}
