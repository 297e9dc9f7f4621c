import { mkdtempSync, readFileSync, readdirSync, rmSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { fixSysConfig, type SysConfig } from '@/common/sysConfig';
import { flush, initMainStorage, startFramework } from '@/framework/main';
import { listen } from '@/framework/testing';
import { BackgroundPictures } from './backgroundPictures';

const data = mkdtempSync(join(tmpdir(), 'orvane-backgrounds-'));
const folder = join(data, 'pictures');
const pictures = new BackgroundPictures(folder);
const GOOD = '\x89PNG, the good one';
const NEW = '\x89PNG, a new one';
let server: Server;
let address: string;
let asked: string[];

beforeAll(async () => {
  startFramework(data);
  initMainStorage();
  server = createServer(({ url = '' }, response) => {
    asked.push(url);
    if (url.startsWith('/error/')) return response.writeHead(500).end(NEW, 'latin1');
    if (url.startsWith('/page/')) return response.end('<!doctype html>');
    if (url.startsWith('/broken/')) return response.writeHead(200, { 'content-length': 99 }).write(NEW, 'latin1', () => response.destroy());
    return response.end(url.startsWith('/new/') ? NEW : GOOD, 'latin1');
  });
  address = await listen(server);
  fixSysConfig({ localService: address } as SysConfig);
});
afterAll(async () => {
  server.close();
  await flush();
  rmSync(data, { recursive: true });
});
beforeEach(async () => {
  asked = [];
  await pictures.fetch([`${address}/good/a.png`]);
});

const kept = () => readdirSync(folder).map((name) => [name, readFileSync(join(folder, name), 'latin1')]);

it.each([
  ['a new picture', '/new/a.png', true, NEW],
  ['an error', '/error/a.png', false, GOOD],
  ['a page in its place', '/page/a.png', false, GOOD],
  ['half a picture', '/broken/a.png', false, GOOD],
  ['a name that leads elsewhere', '/new/..', false, GOOD],
])('%s leaves whole pictures only', async (_what, path, isThere, content) => {
  expect(await pictures.fetch([address + path])).toBe(isThere);
  expect(kept()).toEqual([['a.png', content]]);
});

it('fetches from safe addresses only, and what is there already only anew', async () => {
  const wrong = address.replace('127.0.0.1', 'localhost');
  expect(await pictures.fetch([`${wrong}/new/a.png`])).toBe(false);
  expect(await pictures.fetch([`${address}/new/a.png`], false)).toBe(true);
  expect([asked, kept()]).toEqual([['/good/a.png'], [['a.png', GOOD]]]);
});
