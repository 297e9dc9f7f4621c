import { openMixer } from './mixer';
import type { Meter, Source } from './types';

/** Milliseconds between two looks at the sound. */
const STEP = 100;

export function openMeter(source: Source): Meter {
  const mixer = openMixer();
  mixer.add(source);
  let energies: number[] = [];
  const timer = setInterval(() => energies.push(mixer.levelOf(source) ** 2), STEP);
  return {
    read() {
      const energy = energies.reduce((sum, each) => sum + each, 0) / (energies.length || 1);
      energies = [];
      return Math.sqrt(energy);
    },
    close() {
      clearInterval(timer);
      mixer.close();
    },
  };
}
