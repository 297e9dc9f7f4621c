import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Mcode } from './mcode';

const HOUR = 60 * 60 * 1000;

let asked: number;
let mcode: Mcode;
beforeEach(() => {
  vi.useFakeTimers({ now: HOUR });
  asked = 0;
  mcode = new Mcode(() => void asked++);
});
afterEach(() => void vi.useRealTimers());

test('a code serves all that wait for it, and everybody else for an hour', async () => {
  const waiting = [mcode.getMCode(), mcode.getMCode()];
  mcode.onMCodeCallback('one');
  expect(await Promise.all(waiting)).toEqual(['one', 'one']);
  vi.advanceTimersByTime(HOUR);
  expect(await mcode.getMCode()).toBe('one');
  expect(asked).toBe(1);
  vi.advanceTimersByTime(1);
  const next = mcode.getMCode();
  mcode.onMCodeCallback('two');
  expect([await next, asked]).toEqual(['two', 2]);
});

test('where there is no code yet it is asked for again with growing pauses, and who waits gets the next one', async () => {
  const waiting = mcode.getMCode();
  mcode.onMCodeCallback('');
  const asks = [1000, 2000, 4000].map((pause) => {
    vi.advanceTimersByTime(pause - 1);
    const before = asked;
    vi.advanceTimersByTime(1);
    mcode.onMCodeCallback('');
    return [before, asked];
  });
  expect(asks).toEqual([[1, 2], [2, 3], [3, 4]]);
  mcode.connected();
  expect(asked).toBe(5);
  mcode.onMCodeCallback('one');
  expect([await waiting, await mcode.getMCode()]).toEqual(['one', 'one']);
  expect(vi.getTimerCount()).toBe(0);
});

test('who waits in vain hears so after a quarter of a minute, and at once when the person signs out', async () => {
  const waiting = mcode.getMCode();
  mcode.onMCodeCallback('');
  vi.advanceTimersByTime(15_000);
  expect(await waiting).toBe('');
  const another = mcode.getMCode();
  mcode.end();
  expect(await another).toBe('');
  expect(vi.getTimerCount()).toBe(0);
});

test('a lost answer holds the next question back for ten seconds only', () => {
  void mcode.getMCode();
  vi.advanceTimersByTime(9999);
  void mcode.getMCode();
  expect(asked).toBe(1);
  vi.advanceTimersByTime(1);
  void mcode.getMCode();
  expect(asked).toBe(2);
});
