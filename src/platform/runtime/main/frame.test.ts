import { mkdtempSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { startRuntime, type AppWindow, type FrameEvents } from './index';
import type { BrowserRuntime } from './runtime';
import type { BrowserWindow } from './window';

const folder = mkdtempSync(join(tmpdir(), 'orvane-frame-'));
const log = { info: vi.fn(), warn: vi.fn(), error: vi.fn() };
let runtime: BrowserRuntime;
let window: AppWindow;
let site: string;

vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 });
const eventually = (check: () => unknown) => vi.waitFor(check, { timeout: 30_000 });

const REFUSES = { 'x-frame-options': 'DENY', 'content-security-policy': "frame-ancestors 'none'; img-src 'self'" };

const OPENS = `
  const openMany = () => { for (let i = 0; i < 25; i++) open('/' + i); };
  openMany();
  Object.assign(document.createElement('a'), { href: '/link', target: '_blank' }).click();
  const form = Object.assign(document.createElement('form'), { action: '/form', target: '_blank' });
  document.body.append(form);
  form.submit();
  onclick = () => (openMany(), bridge.tell('clicked'));
  top.location = '/other';`;

/** A provider's pages. Each tells by the bridge what it can see. */
function answer({ url = '', headers: { cookie = '' } }: IncomingMessage, response: ServerResponse): void {
  const page = (script: string, headers = {}) =>
    response.writeHead(200, { 'content-type': 'text/html', ...headers }).end(`<body><script>${script}</script>`);
  if (url === '/start') response.writeHead(302, { location: '/form', 'set-cookie': 'first=1; HttpOnly' }).end();
  else if (url === '/form') page(`addEventListener('load', () => location = '/end')`, { ...REFUSES, 'set-cookie': 'second=2; SameSite=Lax' });
  else if (url === '/end') page(`bridge.tell([bridge.ask(), ${JSON.stringify(cookie)}, typeof orvaneFrameCall])`);
  else if (url === '/asks') page(`bridge.question().then((answer) => bridge.tell(answer, bridge.ask() ?? 'nothing'))`);
  else if (url === '/opens') page(OPENS);
  else if (url === '/shouts') page(`for (let i = 0; i < 1000; i++) bridge.tell(i)`);
  else if (url === '/garbles') page(`for (const text of ['{', 'null', '[0,"tell"]']) { JSON.stringify = () => text; bridge.tell(1); }`);
  else if (url === '/hurries') page(`location.replace('/end')`);
  else if (url === '/strays') page(`addEventListener('load', () => location.replace('http://127.0.0.1:9/'))`);
  else if (url === '/breaks') response.writeHead(200, { 'content-type': 'text/html', 'content-length': 99 }).write('<body>', () => response.destroy());
  else if (url === '/nested') page(`document.body.append(Object.assign(document.createElement('iframe'), { src: '/end' }))`);
  else response.writeHead(404).end();
}

const server = createServer(answer);
beforeAll(async () => {
  writeFileSync(join(folder, 'index.html'), '<title>Window</title><body>');
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  site = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  runtime = await startRuntime({ userData: join(folder, 'data'), pages: folder, headless: true, sources: [site], log }) as BrowserRuntime;
  window = await runtime.openWindow({ kind: 'main', path: 'index.html', width: 640, height: 480 });
  await new Promise<void>((loaded) => window.once('loaded', loaded));
});
afterAll(async () => {
  await runtime?.quit();
  server.close();
  await rm(folder, { recursive: true, force: true, maxRetries: 10 });
});

/** A frame with a bridge, and what is heard of it. */
async function open(path: string, origins = [site], isOpen = false) {
  const asks = { question: async () => 'an answer' };
  const bridge = { name: 'bridge', answers: { ask: { secret: 1 } }, calls: ['tell'], asks, origins, isOpen };
  const frame = await window.openFrame({ address: site + path, title: 'Provider', top: 24, bridge });
  const heard: [string, ...unknown[]][] = [];
  for (const event of ['loaded', 'stopped', 'loadFailed', 'call', 'newWindow'] as (keyof FrameEvents)[]) {
    frame.on(event, (...args) => void heard.push([event, ...args]));
  }
  return { frame, heard, names: () => heard.map(([name]) => name) };
}

it('shows a provider that would not be framed, from page to page with its cookies, and hears its last page', async () => {
  const { frame, heard, names } = await open('/start');
  await eventually(() => expect(names()).toContain('stopped'));
  expect(heard).toContainEqual(['call', 'tell', [{ secret: 1 }, 'first=1; second=2', 'undefined']]);
  expect(names().filter((name) => name === 'loaded')).toHaveLength(2);
  expect(names().indexOf('stopped')).toBeGreaterThan(names().lastIndexOf('loaded'));
  frame.remove();
});

it.each([
  ['/hurries', ['loaded', 'loaded', 'stopped']],
  ['/strays', ['loaded', 'loadFailed', 'stopped']],
  ['/breaks', ['stopped']],
])('tells once of each page that has loaded, however soon the next one comes, and of no other: %s', async (path, expected) => {
  const { frame, names } = await open(path);
  await eventually(() => expect(names()).toContain('stopped'));
  expect(names().filter((name) => name !== 'call')).toEqual(expected);
  frame.remove();
});

it('gives the bridge to no page of another origin and to no frame within', async () => {
  const foreign = await open('/end', ['https://elsewhere.example']);
  const nested = await open('/nested');
  await eventually(() => expect([foreign.names(), nested.names()].flat().filter((name) => name === 'stopped')).toHaveLength(2));
  expect([...foreign.names(), ...nested.names()]).not.toContain('call');
  foreign.frame.remove();
  nested.frame.remove();
});

it('answers what a page asks, and tells an open bridge’s other pages nothing', async () => {
  const trusted = await open('/asks');
  const other = await open('/asks', ['https://elsewhere.example'], true);
  await eventually(() => expect(trusted.heard).toContainEqual(['call', 'tell', 'an answer', { secret: 1 }]));
  await eventually(() => expect(other.heard).toContainEqual(['call', 'tell', false, 'nothing']));
  trusted.frame.remove();
  other.frame.remove();
});

it('tells what can not be loaded, without the query', async () => {
  const frame = await window.openFrame({ address: 'https://127.0.0.1:9/page?code=secret', title: '', top: 0 });
  const failures: unknown[] = [];
  frame.on('loadFailed', ({ text }) => failures.push(text));
  await eventually(() => expect(failures).toEqual(["https://127.0.0.1:9/page can't be reached"]));
  frame.remove();
  await expect(window.openFrame({ address: 'file:///etc/passwd', title: '', top: 0 })).rejects.toThrow();
});

it('can neither open windows unasked nor replace the page around it, and a click opens one', async () => {
  const { frame, heard, names } = await open('/opens');
  await eventually(() => expect(names()).toContain('stopped'));
  expect(names()).not.toContain('newWindow');
  frame.show();
  const session = runtime['browser'].devtools.session((window as BrowserWindow).sessionId!);
  await eventually(async () => {
    for (const type of ['mousePressed', 'mouseReleased'] as const) {
      await session.send('Input.dispatchMouseEvent', { type, x: 100, y: 100, button: 'left', clickCount: 1 });
    }
    expect(heard).toContainEqual(['call', 'tell', 'clicked']);
  });
  const addresses = heard.flatMap(([name, wanted]) => (name === 'newWindow' ? [(wanted as { address: string }).address] : []));
  expect([...new Set(addresses)]).toEqual([`${site}/0`]);
  await eventually(() => expect(runtime.windows).toHaveLength(1));
  expect(window.isDestroyed).toBe(false);
  frame.remove();
});

it('is heard no more often than the application can bear', async () => {
  const { frame, names } = await open('/shouts');
  await eventually(() => expect(names()).toContain('stopped'));
  const calls = names().filter((name) => name === 'call').length;
  // A slow machine may need some seconds for them.
  expect([calls >= 20, calls < 500]).toEqual([true, true]);
  expect(log.warn.mock.calls.filter(([text]) => String(text).includes('more than it may'))).toHaveLength(1);
  frame.remove();
});

it('passes over what is no call', async () => {
  const { frame, heard } = await open('/garbles');
  await eventually(() => expect(heard).toContainEqual(['call', 'tell']));
  frame.remove();
});

it('leaves nothing in the window once it is removed', async () => {
  const session = runtime['browser'].devtools.session((window as BrowserWindow).sessionId!);
  /** Those that the page's memory holds, in sight or not. */
  async function countFrames(): Promise<number> {
    const { result: prototype } = await session.send('Runtime.evaluate', { expression: 'HTMLIFrameElement.prototype' });
    const { objects } = await session.send('Runtime.queryObjects', { prototypeObjectId: prototype.objectId!, objectGroup: 'count' });
    const { result } = await session.send('Runtime.callFunctionOn', {
      objectId: objects.objectId,
      functionDeclaration: 'function () { return this.length; }',
    });
    await session.send('Runtime.releaseObjectGroup', { objectGroup: 'count' });
    return result.value as number;
  }
  const { frame, names } = await open('/end');
  await eventually(() => expect(names()).toContain('stopped'));
  expect(await countFrames()).toBeGreaterThan(0);
  frame.remove();
  await eventually(async () => expect(await countFrames()).toBe(0));
});
