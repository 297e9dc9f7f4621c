import { expect, test } from 'vitest';
import { SoundTimes } from './soundTimes';

/** Sounds of 10 ms, of which five are mixed at once, go to the encoder. `said` and `late`: milliseconds. */
function feed(times: SoundTimes, from: number, count: number, late = 0): void {
  for (let sound = 0; sound < count; sound++) {
    const mixed = from + 50 * Math.floor(sound / 5);
    times.take(1_000_000 + mixed, 10, mixed + late);
  }
}

test('sounds keep the time at which they were said, though they come late and some are missing', () => {
  const times = new SoundTimes();
  // The mixer's clock isn't right at once.
  times.take(1_001_500, 10, -10);
  feed(times, 0, 100);
  const start = times.said(1_001_500);
  expect(Math.abs(start)).toBeLessThanOrEqual(60);
  // A busy computer works through a queue.
  feed(times, 1000, 100, 3000);
  expect(times.delay).toBe(3000);
  expect(times.said(1_001_500)).toBe(start);
  // The mixer has left out two seconds, which the encoder knows nothing of.
  feed(times, 4000, 100);
  expect(times.delay).toBe(0);
  expect(times.said(1_001_500)).toBe(start + 2000);
});
