/*
 * Runs the device check on fake timers with a stubbed screen size and a microphone of constant
 * volume, from the listening through the speaker answer to the comparison of screens.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { effectScope } from 'vue';
import { createNetExamine } from './netExamine';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

function begin(volume: number, width: number, height: number) {
  vi.stubGlobal('screen', { width, height });
  const close = vi.fn();
  const scope = effectScope();
  const { state, start, answerSpeaker } = scope.run(() => createNetExamine(() => ({ read: () => volume, close })))!;
  void start();
  return { state, answerSpeaker, scope, close };
}

// Volume 40 gives 15 percent a report, 210 over 14 reports, and passes the 60 needed. Volume 12
// gives 4 percent, 56 in all, and just fails.
test.each([
  ['everything works', 40, true, [1366, 768], [true, true, true], [9]],
  ['a silent microphone, loudspeaker off, a screen of unusual size', 12, false, [1536, 864], [false, false, false], []],
] as const)('%s', async (_name, volume, isHeard, [width, height], found, fitting) => {
  const { state, answerSpeaker, close } = begin(volume, width, height);
  // One millisecond before the fourteenth report the microphone must still be open and the first
  // step current.
  await vi.advanceTimersByTimeAsync(6999);
  expect([state.currentTestSuite, close.mock.calls.length]).toEqual([1, 0]);
  await vi.advanceTimersByTimeAsync(1);
  expect([state.currentTestSuite, close.mock.calls.length]).toEqual([2, 1]);
  void answerSpeaker(isHeard);
  // Half a second for each of the 14 screen sizes, then the last pause.
  await vi.advanceTimersByTimeAsync(14 * 500 + 2000);
  expect(state.checkEnd).toBe(1);
  expect(state.testSuites.map(({ notError }) => notError)).toEqual(found);
  expect(state.profiles.flatMap(({ status }, at) => (status === 'resolve' ? [at] : []))).toEqual(fitting);
});

test('whoever closes it early has the microphone back at once, and hears no more', async () => {
  const { state, scope, close } = begin(40, 1920, 1080);
  await vi.advanceTimersByTimeAsync(3000);
  scope.stop();
  expect(close).toHaveBeenCalled();
  // Far longer than a whole step, to show that the stopped run never resumes.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(state.currentTestSuite).toBe(1);
});
