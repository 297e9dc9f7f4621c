/*
 * Checks the stream player's retries, its look for frozen pictures and its stop, using fake timers
 * and a fake player. Each test steers it through addresses, decodedFrames and broken, which calls
 * the listener that the player was given. An effect scope surrounds it because it registers its
 * cleanup there.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { effectScope, type EffectScope } from 'vue';
import { classroomEventBus } from '../../server/eventBus';
import { createStreamPlayer } from './streamPlayer';

let scope: EffectScope;
let broken: () => void;
let addresses: (string | undefined)[];
const player = { load: vi.fn(), reset: vi.fn(), close: vi.fn(), decodedFrames: 0, on: (_event: string, listener: () => void) => ((broken = listener), () => undefined) };
const failed = vi.fn();
let stream: ReturnType<typeof createStreamPlayer>;

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  player.decodedFrames = 0;
  addresses = ['a'];
  scope = effectScope();
  // The last address stays for good: ['a'] answers every call, while [undefined, 'b'] fails once
  // and then gives 'b'.
  const findUrl = async () => (addresses.length > 1 ? addresses.shift() : addresses[0]);
  stream = scope.run(() => createStreamPlayer({ player, findUrl, failed }))!;
});
afterEach(() => {
  scope.stop();
  vi.useRealTimers();
});

const pass = (duration: number) => vi.advanceTimersByTimeAsync(duration);

test('a broken stream is tried three times more, and then as often as the person wants', async () => {
  stream.play();
  await pass(2999);
  expect(player.load).not.toHaveBeenCalled();
  await pass(1);
  // One first load and three retries make four; the break after the fourth gives up.
  for (const loads of [1, 2, 3, 4]) {
    expect([player.load.mock.calls.length, stream.isBroken]).toEqual([loads, false]);
    broken();
    await pass(2000);
  }
  expect([player.load.mock.calls.length, stream.isBroken, failed.mock.calls.length]).toEqual([4, true, 1]);

  stream.play();
  await pass(3000);
  expect([player.load.mock.calls.length, stream.isBroken]).toEqual([5, false]);
  // A picture that has come gives the retries back.
  stream.loaded();
  broken();
  await pass(2000);
  expect(player.load).toHaveBeenCalledTimes(6);
});

test('a stream that was given up plays again by itself once the service is reached, and no other one does', async () => {
  addresses = [undefined];
  stream.play();
  await pass(3000 + 3 * 2000);
  expect(stream.isBroken).toBe(true);
  addresses = ['b'];
  // The second reconnection finds nothing broken, so the count stays at 1.
  for (const load of [1, 1]) {
    classroomEventBus.emit('onWebsocketReconnected');
    await pass(3000);
    expect([player.load.mock.calls.length, stream.isBroken]).toEqual([load, false]);
  }
});

test('a picture that never comes or stands still is loaded again, and one that moves is left alone', async () => {
  stream.play();
  // Loaded at 3,000 ms, the stream shows no new frame at 6,000, 9,000 and 12,000, and is loaded
  // again at 14,000.
  await pass(3000 + 9000 + 2000);
  expect(player.load).toHaveBeenCalledTimes(2);
  for (let look = 0; look < 9; look++) {
    player.decodedFrames++;
    await pass(3000);
  }
  expect(player.load).toHaveBeenCalledTimes(2);
});

test('nothing plays after a stop, also when the address comes late', async () => {
  addresses = [undefined, 'b'];
  stream.play();
  await pass(5000);
  expect(player.load.mock.calls).toEqual([['b']]);
  stream.play();
  // Advanced synchronously, so the timer has fired but its address is still pending when stop is
  // called.
  vi.advanceTimersByTime(3000);
  stream.stop();
  await pass(60_000);
  expect(player.load).toHaveBeenCalledTimes(1);
  expect([stream.isLoading, stream.isBroken]).toEqual([false, false]);
});
