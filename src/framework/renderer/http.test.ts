/*
 * Runs the page's HTTP client against a real server on this computer, with the controller and the
 * page in one process. A request goes from the client over the in-memory line to the controller,
 * which makes it. The bytes of files go beside the line, through a stubbed `fetch` to the same
 * server, which passes them to the handler that the controller mounted. The tests share the
 * server, the line and the arrays they fill, and the first one compares the whole of `cookies`.
 */
import { mkdtempSync, openAsBlob, rmSync, writeFileSync } from 'node:fs';
import { createServer, type IncomingMessage } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import type { PageServer, RequestHandler } from '@/platform/runtime/main/types';
import type { HttpProgress } from '../common/http';
import { HTTP_FILES } from '../common/pageHttp';
import { listen, MemoryLine, settled } from '../testing';

const userData = mkdtempSync(join(tmpdir(), 'orvane-page-http-'));
const line = new MemoryLine();
const cookies: string[] = [];
const proxyRefused = vi.fn();
/**
 * Requests to `/wait` are never answered, so they end only when the other side ends them.
 */
const waiting: IncomingMessage[] = [];
const uploads: IncomingMessage[] = [];

const server = createServer(async (request, response) => {
  if (request.url?.startsWith(HTTP_FILES)) {
    uploads.push(request);
    // The handler gets the path without the prefix, which leaves the name of the file.
    return files(request, response, request.url.slice(HTTP_FILES.length));
  }
  if (request.url === '/wait') return void waiting.push(request);
  if (request.url === '/refused') return void response.writeHead(403, 'Keep out').end('no');
  // An array sends one `set-cookie` header for each entry, so the controller has two cookies to
  // keep in order.
  response.setHeader('set-cookie', ['a=1; path=/', 'b=2']);
  return void response.end(await buffer(request));
});
let site: string;
/** What the page server does with the files of requests. */
let files: RequestHandler;
/**
 * Loaded after the modules are reset, so that `HttpError` here is the same class that the page
 * throws.
 */
let http: typeof import('./http');

beforeAll(async () => {
  site = await listen(server);

  const main = await import('../main');
  const { startHttp } = await import('../main/http');
  main.startFramework(userData);
  main.initMainStorage();
  main.connectPages(line.messages);
  const pages: PageServer = {
    host: '',
    originOf: () => '',
    mount(_host, _path, source) {
      files = source as RequestHandler;
      return () => undefined;
    },
  };
  startHttp({ messages: line.messages, server: pages, userData }, async (address, text) => void cookies.push(`${address} ${text}`));

  // The page has modules of its own.
  vi.resetModules();
  vi.stubGlobal('addEventListener', vi.fn());
  // Taken before the stub replaces it; the stub would otherwise call itself without end.
  const { fetch } = globalThis;
  vi.stubGlobal('fetch', (path: string, options?: RequestInit) => fetch(site + path, options));
  const { startFramework } = await import('./index');
  http = await import('./http');
  const page = line.open(1, { environment: { USER_AGENT: 'Orvane' } });
  startFramework(page);
  http.startHttp(page, proxyRefused);
});

afterAll(() => {
  server.closeAllConnections();
  server.close();
  rmSync(userData, { recursive: true, force: true });
});

it('carries bytes both ways, tells the progress and keeps the cookies in their order', async () => {
  // The values wrap at 256, so the last one, from index 99,999, is 159.
  const bytes = Uint8Array.from({ length: 100_000 }, (_, index) => index);
  const up: HttpProgress[] = [];
  const { data } = await http.httpClient.post<Uint8Array>(`${site}/echo`, new Blob([bytes]), {
    responseType: 'bytes',
    onUploadProgress: (progress) => up.push(progress),
  });
  expect(data).toEqual(bytes);
  expect(up.at(-1)).toEqual({ loaded: 100_000, total: 100_000 });
  expect(cookies).toEqual([`${site}/echo a=1; path=/`, `${site}/echo b=2`]);
});

it('gives the page the reason of a failure', async () => {
  await expect(http.httpClient.get(`${site}/refused`)).rejects.toMatchObject({
    code: http.HTTP_ERROR.STATUS,
    response: { status: 403, statusText: 'Keep out', data: 'no' },
  });
  await expect(http.httpClient.get('http://127.0.0.1:9/')).rejects.toMatchObject({ code: 'ECONNREFUSED', status: 0 });
});

it('ends the request itself when the page cancels it or its window closes', async () => {
  const cancel = new AbortController();
  for (const end of [() => cancel.abort(), () => line.close(1)]) {
    // The first round has aborted the signal, and with it the second request would fail before it
    // was sent.
    const answer = http.httpClient.get(`${site}/wait`, { signal: cancel.signal.aborted ? undefined : cancel.signal });
    const request = await vi.waitUntil(() => waiting.pop());
    // Listens before `end` runs, or the closing could be missed.
    const gone = new Promise((resolve) => request.once('close', resolve));
    end();
    await expect(answer).rejects.toMatchObject({ code: http.HTTP_ERROR.CANCELLED });
    await gone;
  }
  await settled();
});

it('ends an upload that the server does not take, and a request whose file can not be read', async () => {
  const large = new Blob([new Uint8Array(5_000_000)]);
  await expect(http.httpClient.post('http://127.0.0.1:9/', large)).rejects.toMatchObject({ code: 'ECONNREFUSED' });
  await vi.waitUntil(() => uploads.every(({ destroyed }) => destroyed));

  const path = join(userData, 'notes.txt');
  writeFileSync(path, 'first');
  // The blob reads the file only when it is asked for its bytes. By then the file has grown from 5
  // bytes to 14, so reading fails.
  const file = await openAsBlob(path);
  writeFileSync(path, 'another length');
  await expect(http.httpClient.post(`${site}/echo`, file)).rejects.toBeInstanceOf(http.HttpError);
});
