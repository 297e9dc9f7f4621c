import type { JSHandle, Page } from 'puppeteer-core';
import type { Channel } from '@/platform/runtime/common/channel';
import type { PageRuntime } from '@/platform/runtime/renderer/types';

/** The page's own line to the controller, found among the modules that it has loaded. */
export function runtimeOf(page: Page): Promise<JSHandle<PageRuntime>> {
  // As text: the test runner would put a loader of its own in place of `import`.
  return page.evaluateHandle(`(async () => {
    for (const { name } of performance.getEntriesByType('resource').filter((each) => each.name.endsWith('.js'))) {
      const line = Object.values(await import(name)).find((each) => typeof each?.askNow === 'function');
      if (line) return line;
    }
  })()`) as Promise<JSHandle<PageRuntime>>;
}

/** Sends a message as the code of the page does. */
export async function send<Args extends unknown[]>(page: Page, channel: Channel<Args, unknown>, ...args: Args): Promise<void> {
  const runtime = await runtimeOf(page);
  await runtime.evaluate((line, name, values) => line.send({ name } as Channel<unknown[]>, ...values), channel.name, args);
}

/** Tells the page something as the controller does. */
export async function raise<Args extends unknown[]>(page: Page, channel: Channel<Args, unknown>, ...args: Args): Promise<void> {
  const runtime = await runtimeOf(page);
  await runtime.evaluate((line, name, values) => line.raise({ name } as Channel<unknown[]>, ...values), channel.name, args);
}

/** Waits for a message of the controller. */
export async function hear(page: Page, { name }: Channel<readonly unknown[], unknown>, then: () => Promise<void>): Promise<unknown[]> {
  const heard = (await runtimeOf(page)).evaluate(
    (line, channel) => new Promise<unknown[]>((done) => line.on({ name: channel } as Channel<unknown[]>, (...args) => done(args))),
    name,
  );
  await then();
  return heard;
}
