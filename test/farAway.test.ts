import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { ElementHandle } from 'puppeteer-core';
import { expect, onTestFinished, test } from 'vitest';
import { testClient } from '../service/testing';
import { openChat, startWith, write } from './support/chat';
import { Person } from './support/imPerson';
import { eventually } from './support/waiting';
import { World } from './support/world';

const world = new World({ far: 0 });

test('what is written and sent in the first seconds after a start goes out, however long the connection takes', async () => {
  const { address } = world.service;
  const omar = new Person(address, await testClient(address).signIn('omar'));
  onTestFinished(() => omar.handler.logout());
  const folder = await mkdtemp(join(tmpdir(), 'picked-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const path = join(folder, 'plan.pdf');
  await writeFile(path, 'The plan');

  const network = await world.openNetwork();
  const service = network.address;
  const first = await startWith(world, 'lena', { service });
  await first.see('button', 'Lena Brook');
  await first.stop();
  network.delay = 1500;
  const lena = await world.start(first, { service });
  await lena.see('heading', 'Messages');
  await openChat(lena, 'Omar Fields');
  await write(lena, 'Hello');
  const input = (await lena.main.waitForSelector('input[name="file"]')) as ElementHandle<HTMLInputElement>;
  await input.uploadFile(path);
  await eventually(async () => expect(omar.received.map(({ msgType }) => msgType)).toEqual(['text', 'socialim-mutimedia']));
  expect(await lena.main.$eval('[role="log"]', (log) => (log as HTMLElement).innerText)).not.toContain('Unable to send');
});
