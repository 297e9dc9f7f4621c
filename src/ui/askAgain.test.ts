/*
 * Drives useAskAgain with fake timers and an EventTarget in place of the window, and notes the
 * seconds at which it asks. The first test follows the pauses through missing data, a returning
 * network, a hidden page and the end of the scope. The second holds an answer back to see that
 * requests don't overlap.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { effectScope, nextTick, ref } from 'vue';
import { useAskAgain } from './askAgain';

// Vitest lifts this above the imports; the factory's function reads isInSight only when it is
// called, by which time the constant below exists.
vi.mock('./inSight', () => ({ useInSight: () => isInSight }));

const isInSight = ref(true);
const page = new EventTarget();
const SECOND = 1000;

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page));
  vi.stubGlobal('removeEventListener', page.removeEventListener.bind(page));
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('what is missing is asked for more and more rarely, and soon again where there is a reason', async () => {
  const isMissing = ref(false);
  /** Seconds from the last change. */
  let asked: number[] = [];
  let start = 0;
  const begin = async (change: () => unknown) => {
    asked = [];
    start = Date.now();
    change();
    // The watcher that sets the timer runs in Vue's next flush, not at the change itself.
    await nextTick();
  };
  const scope = effectScope();
  scope.run(() => useAskAgain(() => isMissing.value, async () => void asked.push((Date.now() - start) / SECOND)));

  await vi.advanceTimersByTimeAsync(100 * SECOND);
  expect(asked).toEqual([]);
  await begin(() => (isMissing.value = true));
  await vi.advanceTimersByTimeAsync(200 * SECOND);
  // The pauses are 5, 10, 20, 40, 60 and 60 seconds; the next try would come at 255, past the 200
  // that have run.
  expect(asked).toEqual([5, 15, 35, 75, 135, 195]);

  await begin(() => page.dispatchEvent(new Event('online')));
  await vi.advanceTimersByTimeAsync(10 * SECOND);
  // Asked at once, with the pause back at 5; a third try would be due at 15.
  expect(asked).toEqual([0, 5]);

  await begin(() => (isInSight.value = false));
  await vi.advanceTimersByTimeAsync(100 * SECOND);
  expect(asked).toEqual([]);
  await begin(() => (isInSight.value = true));
  await vi.advanceTimersByTimeAsync(10 * SECOND);
  expect(asked).toEqual([5]);

  await begin(() => scope.stop());
  page.dispatchEvent(new Event('online'));
  await vi.advanceTimersByTimeAsync(100 * SECOND);
  expect(asked).toEqual([]);
});

test('nobody asks twice at once, nor for a page that has gone meanwhile', async () => {
  const answers: (() => void)[] = [];
  const ask = vi.fn(() => new Promise<void>((resolve) => answers.push(resolve)));
  const scope = effectScope();
  scope.run(() => useAskAgain(() => true, ask));
  await vi.advanceTimersByTimeAsync(5 * SECOND);
  // The first request is still open here, so this event must not begin another.
  page.dispatchEvent(new Event('online'));
  await vi.advanceTimersByTimeAsync(100 * SECOND);
  expect(ask).toHaveBeenCalledOnce();
  scope.stop();
  // Settling it makes the finally block call wait(), which sets no timer once the scope has ended.
  answers[0]!();
  await vi.advanceTimersByTimeAsync(100 * SECOND);
  expect(ask).toHaveBeenCalledOnce();
});
