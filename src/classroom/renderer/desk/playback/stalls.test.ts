import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStallGuard } from './stalls';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const loadedTo = (end: number) => ({ length: end ? 1 : 0, start: () => 0, end: () => end });

test.each([
  { what: 'nothing is loaded', from: 0, loaded: 0, ends: 3 },
  { what: 'nobody knows yet how long it is', from: 0, loaded: 0, duration: NaN, ends: 0 },
  { what: 'the gap lies ahead', from: 0, loaded: 5.1, ends: 3 },
  { what: 'the next seconds are there', from: 0, loaded: 5, ends: 0 },
  { what: 'the beginning is long over', from: 20.5, loaded: 0, ends: 0 },
])('a video that hangs goes on behind the gap: $what', ({ from, loaded, duration = 60, ends }) => {
  const video = { buffered: loadedTo(loaded), currentTime: 0, duration, paused: false };
  const guard = createStallGuard(() => video, 5);
  guard.start(from);
  vi.advanceTimersByTime(6000);
  expect(video.currentTime).toBe(0);
  // Each second a second further, as long as the video stands still.
  for (let second = 0; second < 3; second++) {
    vi.advanceTimersByTime(1000);
    if (loaded) video.buffered = loadedTo(loaded && video.currentTime + loaded);
  }
  expect(video.currentTime).toBe(ends);
  guard.stop();
  vi.advanceTimersByTime(5000);
  expect(video.currentTime).toBe(ends);
});
