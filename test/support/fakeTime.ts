import { vi } from 'vitest';

type Pass = (until: () => boolean, step?: number) => Promise<void>;

const realTimeout = setTimeout;

/** Lets time fly, in steps of milliseconds. Connections need real time, of which each step takes a little. */
export async function withFakeTime(work: (pass: Pass) => Promise<void>): Promise<void> {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date', 'performance'] });
  try {
    await work(async (until, step = 100) => {
      while (!until()) {
        vi.advanceTimersByTime(step);
        await new Promise((resolve) => realTimeout(resolve, 1));
      }
    });
  } finally {
    vi.useRealTimers();
  }
}
