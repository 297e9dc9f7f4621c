/*
 * Checks under a faked clock that `createTimer` cleans its start value, ticks once a second,
 * writes the language's digits and stands still once stopped.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { effectScope } from 'vue';
import { i18n } from '@/langs';
import { createTimer } from './timer';

beforeEach(() => void vi.useFakeTimers());
afterEach(async () => {
  vi.useRealTimers();
  await i18n.setLocale('en_US');
});

// 3725.9 is cut to 3725, which is 1 h, 2 min, 5 s; -60 is raised to 0; hours run past 99; 59
// carries into the minutes.
test.each([
  ['en_US', 3725.9, '01:02:05', '01:02:06'],
  ['en_US', -60, '00:00:00', '00:00:01'],
  ['en_US', 360_000, '100:00:00', '100:00:01'],
  ['ar_SA', 59, '٠٠:٠٠:٥٩', '٠٠:٠١:٠٠'],
])('in %s a lesson of %i seconds shows %s and then %s, which stays at its end', async (language, seconds, now, next) => {
  await i18n.setLocale(language);
  const scope = effectScope();
  const { timeFormart, initTimer, stopTimer } = scope.run(createTimer)!;
  initTimer(seconds);
  expect(timeFormart.value).toBe(now);
  vi.advanceTimersByTime(1000);
  expect(timeFormart.value).toBe(next);
  stopTimer();
  vi.advanceTimersByTime(5000);
  expect(timeFormart.value).toBe(next);
  scope.stop();
});
