import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { ZipFile } from 'yazl';
import { isNewer } from '@/common/isNewer';
import type { EventEmitter } from '@/framework/common/events';
import { connectHttp } from '@/framework/common/http';
import { flush, initMainStorage, startFramework, stateStore } from '@/framework/main';
import { send } from '@/framework/main/http/send';
import { listen } from '@/framework/testing';
import { UpdaterService } from './index';

it.each([
  ['1.0.9.300', false],
  ['1.0.9.301', true],
  ['1.1', true],
  ['1.0.10', true],
  ['1.0.9.300.1', true],
  ['1.0.9', false],
  ['1.0.8.999', false],
  ['1.0.9.beta.1', true],
  ['', false],
])('%s is newer than 1.0.9.300: %s', (releaseName, expected) => expect(isNewer(releaseName, '1.0.9.300')).toBe(expected));

const EVENTS = ['onError', 'onUpdateAvailable', 'onUpdateNotAvailable', 'onDownloadProgress', 'onUpdateDownloaded'] as const;

describe('the updater', () => {
  const userData = mkdtempSync(join(tmpdir(), 'orvane-updater-'));
  const program = join(userData, 'program');
  let server: Server;
  let feed: string;
  let answer: (request: IncomingMessage, response: ServerResponse, content: Buffer) => void;
  let zip: Buffer;
  let sha512: string;
  let updater: UpdaterService;
  let heard: [name: string, ...args: unknown[]][];
  let mayEnd: boolean;
  let between: (() => Promise<void>) | undefined;

  beforeAll(async () => {
    startFramework(userData);
    initMainStorage();
    connectHttp({ send });
    const archive = new ZipFile();
    archive.addBuffer(Buffer.from('new'), 'main/main.js');
    archive.addBuffer(Buffer.alloc(300_000, 1), 'pages/picture.png', { compress: false });
    archive.end();
    zip = await buffer(archive.outputStream);
    server = createServer((request, response) => {
      if (request.url !== '/feed/latest.json') return answer(request, response, zip);
      return response.end(JSON.stringify({ releaseName: '2.0', file: 'package.zip', size: zip.length, sha512 }));
    });
    feed = `${await listen(server)}/feed/`;
  });
  afterAll(async () => {
    server.closeAllConnections();
    server.close();
    await flush();
    await rm(userData, { recursive: true, maxRetries: 5 });
  });

  beforeEach(async () => {
    sha512 = createHash('sha512').update(zip).digest('base64');
    answer = (_request, response, content) => response.end(content);
    heard = [];
    between = undefined;
    mayEnd = true;
    mkdirSync(join(program, 'main'), { recursive: true });
    writeFileSync(join(program, 'main/main.js'), 'old');
    const relaunch = (work: () => Promise<void>) => void (between = work);
    updater = new UpdaterService({ buildVersion: '1.0.9.300', feed: () => feed, program, downloads: join(userData, 'updates'), mayEnd: async () => mayEnd, relaunch });
    for (const name of EVENTS) (updater[name] as EventEmitter<'event'>).on('event', (...args) => void heard.push([name, ...args]));
  });
  afterEach(() => {
    rmSync(program, { recursive: true });
    rmSync(join(userData, 'updates'), { recursive: true, force: true });
  });

  const hear = (name: string) => vi.waitFor(() => expect(heard.map(([each]) => each)).toContain(name), { timeout: 10_000 });

  async function download(outcome: string): Promise<void> {
    updater.checkUpdates('base');
    await hear('onUpdateAvailable');
    updater.downloadUpdate();
    await hear(outcome);
  }

  it('goes on with a download that breaks off, and installs it while the application ends', async () => {
    const ranges: unknown[] = [];
    answer = ({ headers: { range } }, response, content) => {
      ranges.push(range);
      const from = Number(/\d+/.exec(range ?? '0')![0]);
      response.writeHead(range ? 206 : 200, { 'content-length': content.length - from });
      if (range) response.end(content.subarray(from));
      else response.write(content.subarray(0, 200_000), () => setTimeout(() => response.destroy(), 50));
    };
    await download('onUpdateDownloaded');
    expect(ranges).toEqual([undefined, expect.stringMatching(/^bytes=[1-9]\d+-$/)]);
    const transferred = heard.flatMap(([name, progress]) => (name === 'onDownloadProgress' ? [(progress as { transferred: number }).transferred] : []));
    expect(transferred).toEqual([...transferred].sort((a, b) => a - b));
    expect(readFileSync(join(program, 'main/main.js'), 'utf8')).toBe('old');

    mayEnd = false;
    await updater.installNow('1.0.9.300', '2.0');
    expect(between).toBeUndefined();
    mayEnd = true;
    await updater.installNow('1.0.9.300', '2.0');
    expect(stateStore().getItem('my.startInstallUpdate')).toEqual({ enable: true, oldVersion: '1.0.9.300', newVersion: '2.0', auto: false });
    await between!();
    expect(readFileSync(join(program, 'main/main.js'), 'utf8')).toBe('new');
    expect(readdirSync(program).sort()).toEqual(['main', 'pages']);
  });

  it('refuses a package without its digest, and fetches it anew the next time', async () => {
    answer = (_request, response, content) => response.end(Buffer.alloc(content.length));
    await download('onError');
    expect(heard.at(-1)).toEqual(['onError', { message: expect.stringContaining('sha512 checksum mismatch') }]);
    await updater.installNow('1.0.9.300', '2.0');
    expect(between).toBeUndefined();
    expect(readdirSync(program)).toEqual(['main']);

    heard = [];
    answer = (_request, response, content) => response.end(content);
    await download('onUpdateDownloaded');
  });

  it('gives up a package that stays shorter than its description, and fetches it anew the next time', async () => {
    let requests = 0;
    answer = (_request, response, content) => (requests++, response.end(content.subarray(0, 200_000)));
    await download('onError');
    expect(heard.at(-1)).toEqual(['onError', { message: expect.stringContaining('after 200000 of') }]);
    expect(requests).toBe(4);

    heard = [];
    answer = (_request, response, content) => response.end(content);
    await download('onUpdateDownloaded');
  });

  it.each([
    ['that has begun', 'onDownloadProgress'],
    ['that the server hasn’t answered yet', 'asked'],
  ])('says nothing of a download %s when the person ends it', async (_title, moment) => {
    answer = (_request, response, content) => {
      heard.push(['asked']);
      if (moment !== 'asked') response.write(content.subarray(0, 100_000));
    };
    await download(moment);
    updater.cancelDownload();
    answer = (_request, response, content) => response.end(content);
    await vi.waitFor(async () => {
      updater.checkUpdates('base');
      expect(heard.filter(([name]) => name === 'onUpdateAvailable').length).toBeGreaterThan(1);
    });
    expect(heard.map(([name]) => name)).not.toContain('onError');
    expect(existsSync(join(program, 'pages'))).toBe(false);
  });

  it('needs to know who looks for updates in the background', () => {
    expect(() => updater.checkUpdatesBackground('')).toThrow('checkUpdatesBackground failed, parameter moduleName is required');
  });
});
