import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, it, vi } from 'vitest';
import type { Application } from './application';
import { installModulesHandler } from './modulesHandler';

const userData = mkdtempSync(join(tmpdir(), 'orvane-modules-'));
afterAll(() => rmSync(userData, { recursive: true }));

it('answers each sign-in that begins; the next one tries what is missing, and no more', async () => {
  let announce = () => {};
  let isBroken = true;
  const started: string[] = [];
  const told: unknown[] = [];
  const feature = (name: string) => async () => {
    if (name === 'second' && isBroken) throw new Error('out of order');
    return { default: () => void started.push(name) };
  };
  const app = {
    runtime: { userData, messages: { on: (_channel: unknown, handler: () => void) => void (announce = handler) } },
    mainWindow: { page: { send: (_channel: unknown, failure?: string) => told.push(failure) } },
  } as unknown as Application;
  installModulesHandler(app, { first: feature('first'), second: feature('second'), third: feature('third') });

  announce();
  await vi.waitUntil(() => told.length === 1);
  isBroken = false;
  announce();
  await vi.waitUntil(() => told.length === 2);
  announce();
  await vi.waitUntil(() => told.length === 3);
  expect(told).toEqual(['out of order', undefined, undefined]);
  expect(started).toEqual(['first', 'second', 'third']);
});
