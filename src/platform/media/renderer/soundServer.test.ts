import { afterEach, expect, it, vi } from 'vitest';
import { onSoundBack, watchSoundServer } from './soundServer';

afterEach(() => void vi.useRealTimers());

it('asks for help ever more seldom while no sound device is left, and tells once when they are back', async () => {
  vi.useFakeTimers();
  const lists = [['videoinput', 'audiooutput'], ['videoinput'], [], [], [], [], ['audiooutput'], ['audiooutput']];
  const enumerateDevices = async () => lists.shift()!.map((kind) => ({ kind }));
  vi.stubGlobal('navigator', { mediaDevices: { enumerateDevices } });
  const told: string[] = [];
  onSoundBack(() => told.push('back'));
  const end = watchSoundServer({ send: () => void told.push('lost') });
  while (lists.length) await vi.advanceTimersToNextTimerAsync();
  end();
  expect([told, vi.getTimerCount()]).toEqual([['lost', 'lost', 'lost', 'back'], 0]);
});
