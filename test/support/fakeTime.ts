import type { Page } from 'puppeteer-core';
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

/** Sets the clock of a page forward or back by so many milliseconds. Its timers don't notice, as when the computer has slept. */
export const moveClock = (page: Page, by: number) =>
  page.evaluate((step) => {
    const Before = Date;
    self.Date = class extends Before {
      static override now = () => Before.now() + step;
      constructor(...given: []) {
        super(...((given.length ? given : [Before.now() + step]) as []));
      }
    } as DateConstructor;
  }, by);
