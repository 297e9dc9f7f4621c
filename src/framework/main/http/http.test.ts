/*
 * Sends real requests to two servers on this machine: a site that answers by path, and a proxy
 * that notes in `asked` what it was asked for. The framework is started once for all tests, with
 * its data in a temporary folder. The tests change the way of a request through the stored proxy
 * settings alone. After each one the settings go back to no proxy, and the notes, the demanded
 * credentials and the log lines are emptied, so the tests must run one after another.
 */
import { mkdtempSync, openAsBlob, rmSync, writeFileSync } from 'node:fs';
import { createServer, request as forward, type IncomingMessage, type ServerResponse } from 'node:http';
import { connect, createServer as createListener, type AddressInfo, type Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { gzipSync } from 'node:zlib';
import { afterAll, afterEach, beforeAll, describe, expect, it } from 'vitest';
import { configStore, initMain, initMainStorage, injector, log, startFramework } from '@/framework/main';
import type { Messages } from '@/platform/runtime/main/types';
import { ACCOUNT } from '../../common/account';
import type { HttpProgress } from '../../common/http';
import type { ProxySettings } from '../../common/stores';
import { tranEncrypt } from '../cipher';
import { createHttpClient, httpClient, startHttp } from './index';
import { routeOf } from './proxy';

const userData = mkdtempSync(join(tmpdir(), 'orvane-http-'));
const logLines: string[] = [];
const servers: Server[] = [];

/** What the proxy was asked for since the test began. */
let asked: string[] = [];
/** The credentials that the proxy demands, if any. */
let demanded = '';
let site: string;
let proxyPort: number;

/**
 * The request as it reached the site, so that a test can check what was really sent.
 */
interface Echo {
  method: string;
  headers: Record<string, string>;
  body: string;
}

/**
 * `/cut` promises 100 bytes and breaks off after one. `/silent` never answers, and `/endless`
 * begins an answer that never ends.
 */
const ANSWERS: Record<string, (request: IncomingMessage, response: ServerResponse) => void> = {
  '/echo': async (request, response) => {
    const { method, headers } = request;
    // Packed, so each test that reads an echo also needs the client to unpack it.
    response.setHeader('content-encoding', 'gzip');
    response.end(gzipSync(JSON.stringify({ method, headers, body: await text(request) })));
  },
  '/moved': (_request, response) => response.writeHead(302, { location: '/echo' }).end(),
  '/page': (_request, response) => response.end('<html>Welcome to the hotel</html>'),
  '/broken': (_request, response) => response.writeHead(500, 'Out of order').end('{}'),
  '/cut': (_request, response) => response.writeHead(200, { 'content-length': 100 }).write('{', () => response.destroy()),
  '/silent': () => undefined,
  '/endless': (_request, response) => response.write('{'),
};

async function listen(server: Server): Promise<number> {
  // Kept so that `afterAll` can close it. Port 0 below lets the system choose a free one.
  servers.push(server);
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  return (server.address() as AddressInfo).port;
}

/**
 * Knows both ways through a proxy: plain requests are forwarded, and `CONNECT` opens a tunnel.
 * Both are noted before the credentials are checked, so refused ones appear in `asked`, too.
 */
function proxyServer() {
  const allowed = ({ headers }: IncomingMessage) =>
    !demanded || headers['proxy-authorization'] === `Basic ${Buffer.from(demanded).toString('base64')}`;
  const proxy = createServer((request, response) => {
    asked.push(`${request.method} ${request.url}`);
    if (!allowed(request)) return response.writeHead(407, { 'proxy-connection': 'close' }).end('Who are you?');
    const { method, headers, url = '' } = request;
    return request.pipe(
      forward(url, { method, headers }, (answer) => {
        // Status and headers pass unchanged; the body is still packed and needs its
        // `content-encoding`.
        answer.pipe(response.writeHead(answer.statusCode ?? 0, answer.headers));
      }),
    );
  });
  // Node hands over the bare socket for `CONNECT`, so the answers are written out as text.
  proxy.on('connect', (request, socket) => {
    asked.push(`CONNECT ${request.url}`);
    if (!allowed(request)) return socket.end('HTTP/1.1 407 Proxy Authentication Required\r\n\r\n');
    const { hostname, port } = new URL(`http://${request.url}`);
    const onwards = connect(Number(port), hostname, () => socket.write('HTTP/1.1 200 OK\r\n\r\n'));
    // When one side fails, the other is closed with it. Without these listeners the error would
    // end the test process.
    onwards.on('error', () => socket.destroy());
    socket.on('error', () => onwards.destroy());
    return socket.pipe(onwards).pipe(socket);
  });
  return proxy;
}

/**
 * The given settings come last and so replace the usual ones.
 */
const useProxy = (settings: Partial<ProxySettings> = {}) =>
  configStore().setItem('my.proxyCont', {
    proxyType: 'useHttpProxy',
    enabled: true,
    address: '127.0.0.1',
    port: proxyPort,
    ...settings,
  }, false);

beforeAll(async () => {
  // Must be set before `startHttp`, which takes the run facts from the environment. The last test
  // finds both values again, as user agent and as `apsid`.
  process.env.USER_AGENT = 'OrvanePC_1.0.9.300';
  process.env.START_TIME = '1700000000000';
  startFramework(userData);
  log.writeTo((_file, line) => void logLines.push(line));
  initMainStorage();
  initMain();
  // No page takes part here, so registering with these has no effect.
  const messages = { on: () => () => undefined, answer: () => () => undefined } satisfies Messages;
  const server = { host: '', mount: () => () => undefined, originOf: () => '' };
  startHttp({ messages, server, userData }, async () => undefined);

  // The base only completes the path for parsing. The query is left out of the lookup, so
  // `/broken?sign=1` still finds `/broken`.
  const answer = (request: IncomingMessage, response: ServerResponse) =>
    ANSWERS[new URL(request.url ?? '', 'http://any').pathname]?.(request, response);
  site = `http://127.0.0.1:${await listen(createServer(answer))}`;
  proxyPort = await listen(proxyServer());
});

afterEach(() => {
  asked = [];
  demanded = '';
  logLines.length = 0;
  configStore().setItem('my.proxyCont', { proxyType: 'noUseProxy', enabled: false }, false);
});

afterAll(async () => {
  // A server reports its end only when its last connection is gone.
  await Promise.all(servers.map((server) => new Promise((resolve) => server.close(resolve))));
  rmSync(userData, { recursive: true, force: true });
});

describe('proxy', () => {
  it('carries the next request after it is set, and none after it is unset', async () => {
    const get = () => httpClient.get<Echo>(`${site}/echo`);
    await get();
    expect(asked).toEqual([]);
    useProxy();
    await get();
    // The full address in a plain `GET` shows that an `http` request is forwarded and not sent
    // through a tunnel.
    expect(asked).toEqual([`GET ${site}/echo`]);
    // `enabled` stays true on purpose: `noUseProxy` has to win over it.
    configStore().setItem('my.proxyCont', { proxyType: 'noUseProxy', enabled: true }, false);
    await get();
    expect(asked).toHaveLength(1);
  });

  it('is asked for a tunnel to an https address', async () => {
    const received: Buffer[] = [];
    // `push` gives the new length, which is at least 1, so the socket is always destroyed. That
    // breaks the handshake off, and the request fails as expected below.
    const listener = createListener((socket) => socket.once('data', (data) => received.push(data) && socket.destroy()));
    const port = await listen(listener);
    useProxy();
    await expect(httpClient.get(`https://127.0.0.1:${port}/secret`)).rejects.toThrow();
    expect(asked).toEqual([`CONNECT 127.0.0.1:${port}`]);
    // A TLS handshake.
    expect(received[0]?.[0]).toBe(0x16);
  });

  it.each(['http', 'https'])('that refuses the credentials is told apart for %s addresses', async (scheme) => {
    // The `ö` checks that both sides turn the credentials into the same bytes before Base64.
    demanded = 'ann:wörd';
    // Nothing has to listen on port 9, as the proxy refuses before it connects onwards.
    const address = scheme === 'http' ? `${site}/echo` : 'https://127.0.0.1:9/';
    // The name alone, without the password, must be refused.
    useProxy({ username: await tranEncrypt('ann') });
    await expect(httpClient.get(address)).rejects.toMatchObject({
      code: 'EPROXYAUTHFAILED',
      message: 'Proxy request failed: Proxy Authentication Required',
    });
    // Right credentials would only lead on to port 9, so just the `http` case goes on to a
    // success.
    if (scheme === 'https') return;
    useProxy({ username: await tranEncrypt('ann'), password: await tranEncrypt('wörd') });
    expect((await httpClient.get<Echo>(address)).data.method).toBe('GET');
  });

  it.each<[settings: ProxySettings | undefined, route: string]>([
    [undefined, 'direct'],
    [{ proxyType: 'useHttpProxy', address: '10.1.2.3', port: 8080 }, 'http://10.1.2.3:8080'],
    [{ proxyType: 'useHttpProxy', address: 'https://proxy.example', port: '8443' }, 'https://proxy.example:8443'],
    [{ proxyType: 'useHttpProxy', address: 'http://proxy.example:81/x', port: 8080 }, 'http://proxy.example:8080'],
    [{ proxyType: 'useHttpProxy', address: 'http://proxy.example' }, 'http://proxy.example'],
    [{ proxyType: 'useHttpProxy', address: 'proxyhost:3128', port: 3128 }, 'direct'],
    [{ proxyType: 'useHttpProxy', address: 'ftp://proxy.example', port: 21 }, 'direct'],
    [{ proxyType: 'useHttpProxy', address: '', port: 8080 }, 'direct'],
    [{ proxyType: 'noUseProxy', enabled: true, address: '10.1.2.3', port: 8080 }, 'direct'],
    [{ enabled: true, address: '10.1.2.3', port: 8080 }, 'http://10.1.2.3:8080'],
    [{ address: '10.1.2.3', port: 8080 }, 'direct'],
    [{ proxyType: 'useSystemProxy', enabled: false }, 'system'],
  ])('settings %j lead to %s', async (settings, expected) => {
    const route = await routeOf(settings);
    expect(route.via === 'proxy' ? route.address : route.via).toBe(expected);
  });
});

describe('a request that fails', () => {
  // The status is 0 unless a whole answer came: `/cut` sends a 200 and still gives 0. `/page`
  // keeps its 200, but its HTML isn't the expected JSON.
  it.each([
    ['/page', 'EBADANSWER', 200],
    ['/broken', 'EBADSTATUS', 500],
    ['/cut', 'UND_ERR_SOCKET', 0],
    ['/silent', 'ETIMEDOUT', 0],
    ['/endless', 'ETIMEDOUT', 0],
    ['http://127.0.0.1:9/', 'ECONNREFUSED', 0],
    ['nowhere', 'ERR_INVALID_URL', 0],
  ])('%s gives %s', async (path, code, status) => {
    const url = path.startsWith('/') ? site + path : path;
    // Short only for the two that never end. `/endless` shows that the limit covers the body as
    // well, not just the wait for the headers.
    const timeout = code === 'ETIMEDOUT' ? 200 : undefined;
    await expect(httpClient.get(url, { timeout })).rejects.toMatchObject({ code, status });
    expect(logLines.some((line) => line.includes(`interceptors error: code:${code},message:`))).toBe(true);
  });

  it('ends at once when it is cancelled', async () => {
    const cancel = new AbortController();
    const answer = httpClient.get(`${site}/silent`, { signal: cancel.signal });
    // Cancels in a later turn of the event loop, after the call has been made.
    setImmediate(() => cancel.abort());
    await expect(answer).rejects.toMatchObject({ code: 'ECANCELED' });
  });

  it('tells the log no secret', async () => {
    // Between them the two requests carry the secret in the query, the body, a cookie and the
    // authorization header.
    await httpClient
      .post(`${site}/broken?sign=s3cret`, { accessToken: 's3cret' }, { headers: { cookie: 's3cret\n' } })
      .catch(() => undefined);
    await httpClient.get(`${site}/broken?sign=s3cret`, { headers: { authorization: 's3cret' } }).catch(() => undefined);
    // Without this line, an empty log would pass the next check.
    expect(logLines.join()).toContain('status:500');
    expect(logLines.join()).not.toContain('s3cret');
  });
});

describe('bodies', () => {
  it('send a file for a file, and for its path the path', async () => {
    const path = join(userData, 'photo.txt');
    writeFileSync(path, 'the content');
    const form = new FormData();
    // The text is the path of a file that exists; it must arrive as text all the same.
    form.append('name', path);
    form.append('photo', await openAsBlob(path), 'photo.txt');
    const { data } = await httpClient.post<Echo>(`${site}/echo`, form);
    // The sent headers are needed for parsing, because the content type names the boundary between
    // the parts.
    const received = await new Response(data.body, { headers: data.headers }).formData();
    expect(received.get('name')).toBe(path);
    expect(await (received.get('photo') as File).text()).toBe('the content');
  });

  it('tell their progress up to the end', async () => {
    const up: HttpProgress[] = [];
    const down: HttpProgress[] = [];
    await httpClient.post(`${site}/echo`, new Blob(['x'.repeat(200_000)]), {
      onUploadProgress: (progress) => up.push(progress),
      onDownloadProgress: (progress) => down.push(progress),
    });
    // More than one report means that the body went out in parts and not in one piece.
    expect(up.length).toBeGreaterThan(1);
    expect(up.at(-1)).toEqual({ loaded: 200_000, total: 200_000 });
    expect(down.at(-1)?.loaded).toBe(down.at(-1)?.total);
  });
});

it('follows a redirection', async () => {
  expect((await httpClient.get<Echo>(`${site}/moved`)).data.method).toBe('GET');
});

it('sends the common fields to the client API, a given one in the place of its namesake', async () => {
  // Appears as `sid=42` among the common fields below.
  injector.get(ACCOUNT)?.setAttrs({ sid: 42 });
  const api = createHttpClient({ baseURL: `${site}/echo` });
  // The empty `code` takes the place of the common one and stays second in the order, while
  // `method` and `request` are added at the end. The object travels as JSON text, with `é` encoded
  // as `%C3%A9`.
  const { data } = await api.post<Echo>('', { code: '', method: 'client.login', request: { a: 'é' } });
  expect(data.headers).toMatchObject({
    'content-type': 'application/x-www-form-urlencoded',
    'user-agent': 'OrvanePC_1.0.9.300',
  });
  // The device's id differs from machine to machine, so a fixed text replaces it before comparing.
  expect(data.body.replace(/(?<=deviceId=)[^&]+/, 'ID')).toBe(
    'net=1&code=&serviceType=35&ver=1.0&apsid=1700000000000&clientPackage=com.quandor.orvane&deviceId=ID' +
      '&deviceIdType=9&deviceType=2&sid=42&method=client.login&request=%7B%22a%22%3A%22%C3%A9%22%7D',
  );
});
