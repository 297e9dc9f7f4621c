import { expect, it, vi } from 'vitest';
import type { PageRuntime } from '@/platform/runtime/renderer/types';
import { COMPUTER_SOUND } from '../common/computerSound';
import { openComputerSound } from './computerSound';

it('sends nothing of what was open once devices have changed, also while the sound server is silent', async () => {
  const opened: { stop: () => void; addEventListener: () => void }[] = [];
  const getUserMedia = async () => {
    opened.push({ stop: vi.fn(), addEventListener: () => undefined });
    return { getAudioTracks: () => opened.slice(-1) };
  };
  const enumerateDevices = async () => [{ label: 'Headset' }, { label: COMPUTER_SOUND }];
  vi.stubGlobal('reportError', console.error);
  vi.stubGlobal('navigator', { mediaDevices: { enumerateDevices, getUserMedia } });
  const listeners = new Set<() => void>();
  const change = () => listeners.forEach((listener) => listener());
  const ask = vi.fn(async () => true);
  const on = (_moved: unknown, listener: () => void) => (listeners.add(listener), () => listeners.delete(listener));
  const sound = openComputerSound({ ask, on } as unknown as PageRuntime, console);
  expect([await sound.turn(true), sound.track === opened[0]]).toEqual([true, true]);

  let answer: (isLent: boolean) => void = () => undefined;
  ask.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  change();
  expect([sound.track, vi.mocked(opened[0]!.stop).mock.calls.length]).toEqual([undefined, 1]);
  answer(true);
  await vi.waitFor(() => expect(sound.track).toBe(opened[1]));

  // What is opening is of no use once devices have changed again, nor once it is off.
  change();
  change();
  await vi.waitFor(() => expect(sound.track).toBe(opened.at(-1)));
  change();
  expect([await sound.turn(false), sound.track]).toEqual([true, undefined]);
  for (const { stop } of opened) expect(stop).toHaveBeenCalled();
});
