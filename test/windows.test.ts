import { createHash } from 'node:crypto';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { JSHandle, Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { CLASSROOM_MAIN_EVENTS } from '@/classroom/common/messages';
import type { ToolletDescriptor } from '@/classroom/common/toollets';
import { MAIN_EVENTS, RENDERER_EVENTS } from '@/common/messages';
import { CONFERENCE_MAIN_EVENTS } from '@/conference/common/messages';
import { IMAGE_VIEWER_MAIN_EVENTS } from '@/im/common/imageViewer';
import type { Channel } from '@/platform/runtime/common/channel';
import type { PageRuntime } from '@/platform/runtime/renderer/types';
import { startService, type Service } from '../service';
import { Client } from './support/client';

let service: Service;
let client: Client;

beforeAll(async () => {
  service = await startService({ port: 0 });
  client = await Client.start({ service: service.address });
  // The features come with the first sign-in.
  const runtime = await runtimeOf(client.main);
  await runtime.evaluate(
    (page, ready, begin) => new Promise<void>((done) => (page.on(ready, () => done()), page.send(begin))),
    RENDERER_EVENTS.MODULES_READY as Channel,
    MAIN_EVENTS.BEFORE_LOGIN,
  );
});
afterAll(async () => {
  await client?.close();
  await service?.close();
});

/** The page's own line to the controller, found among the modules that it has loaded. */
function runtimeOf(page: Page): Promise<JSHandle<PageRuntime>> {
  // As text: the test runner would put a loader of its own in place of `import`.
  return page.evaluateHandle(`(async () => {
    for (const { name } of performance.getEntriesByType('resource').filter((each) => each.name.endsWith('.js'))) {
      const line = Object.values(await import(name)).find((each) => typeof each?.askNow === 'function');
      if (line) return line;
    }
  })()`) as Promise<JSHandle<PageRuntime>>;
}

/** Sends a message as the code of the page does. */
async function send<Args extends unknown[]>(page: Page, channel: Channel<Args, unknown>, ...args: Args): Promise<void> {
  const runtime = await runtimeOf(page);
  await runtime.evaluate((line, name, values) => line.send({ name } as Channel<unknown[]>, ...values), channel.name, args);
}

it('opens', async () => {
  await send(client.main, CONFERENCE_MAIN_EVENTS.OPEN, '{"meeting":"42"}');
  const page = await client.window('/conference/conferenceRoom');
  await page.waitForFunction(() => document.body.textContent!.includes('42'));
  await page.screenshot({ path: '/tmp/windows/meeting.png' });
});
