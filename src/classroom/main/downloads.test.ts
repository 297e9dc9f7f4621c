import { createHash } from 'node:crypto';
import { existsSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { ZipFile } from 'yazl';
import { fixSysConfig, type SysConfig } from '@/common/sysConfig';
import { configStore, flush, initMainStorage, startFramework } from '@/framework/main';
import { listen } from '@/framework/testing';
import { withFakeTime } from '../../../test/support/fakeTime';
import type { ToolletMessage } from '../common/toollets';
import { FileHandler } from './fileHandler';
import { ToolletPackages } from './toollets/packages';
import { addFiles } from './toollets/studentFiles';

const MAX_PACKAGE = 10_485_760;

const folder = mkdtempSync(join(tmpdir(), 'orvane-classroom-'));
const answers = new Map<string, { status?: number; headers?: Record<string, string>; body?: Buffer; isEndless?: true }>();
let fetches = 0;
let server: Server;
let address: string;

beforeAll(async () => {
  startFramework(folder);
  initMainStorage();
  server = createServer(({ url = '' }, response) => {
    fetches++;
    const { status = 200, headers, body, isEndless } = answers.get(url) ?? { status: 404, body: Buffer.from('no such page') };
    response.writeHead(status, headers);
    if (isEndless) response.flushHeaders();
    else response.end(body);
  });
  address = await listen(server);
  fixSysConfig({ localService: address } as SysConfig);
});
afterAll(async () => {
  server.close();
  await flush();
  rmSync(folder, { recursive: true });
});
beforeEach(() => {
  fetches = 0;
  answers.clear();
});

async function zipOf(files: Record<string, Buffer | string>, compress = false): Promise<Buffer> {
  const zip = new ZipFile();
  for (const [name, content] of Object.entries(files)) zip.addBuffer(Buffer.from(content), name, { compress });
  zip.end();
  return buffer(zip.outputStream);
}

/** As an archive with a name that no honest program writes. */
async function zipWith(name: string): Promise<Buffer> {
  const honest = 'x'.repeat(name.length);
  return Buffer.from((await zipOf({ [honest]: 'outside' })).toString('latin1').replaceAll(honest, name), 'latin1');
}

async function zipOfSize(size: number): Promise<Buffer> {
  const { length } = await zipOf({ 'index.js': '' });
  return zipOf({ 'index.js': Buffer.alloc(size - length) });
}

const filesIn = (count: number) => Object.fromEntries(Array.from({ length: count - 1 }, (_, index) => [`folder/${index}`, '']));

describe('the package of a tool', () => {
  const sha256 = (zip: Buffer) => createHash('sha256').update(zip).digest('hex');

  it.each<[what: string, zip: () => Promise<Buffer>, fetches: number, failure?: string, sign?: (zip: Buffer) => string]>([
    ['is unpacked', () => zipOf({ 'index.js': 'let a', 'pictures/a.png': 'a' }), 1],
    ['may have 10 MiB', () => zipOfSize(MAX_PACKAGE), 1],
    ['may not have more', () => zipOfSize(MAX_PACKAGE + 1), 1, '[Toollet] File is Too Big'],
    ['may have 20 files and folders', () => zipOf(filesIn(20)), 1],
    ['may not have more', () => zipOf(filesIn(21)), 1, '[Toollet] Too Many Files'],
    ['may not fill the disk', () => zipOf({ 'index.js': Buffer.alloc(10 * MAX_PACKAGE + 1) }, true), 1, '[Toollet] Extraction Error'],
    ['may not lead outside', () => zipWith('../evil.js'), 1, '[Toollet] Extraction Error'],
    ['may not lead elsewhere', () => zipWith('/evil.js'), 1, '[Toollet] Extraction Error'],
    ['is fetched four times for its digest', () => zipOf({}), 4, 'The package was fetched 4 times', () => '0'.repeat(64)],
    ['has a digest in small letters', () => zipOf({}), 4, 'The package was', (zip) => sha256(zip).toUpperCase()],
  ])('%s (%#)', async (_what, make, times, failure, sign = sha256) => {
    const zip = await make();
    answers.set('/tool.zip', { body: zip });
    const tool = { id: '1', name: 'Tool', downLoadUri: `${address}/tool.zip`, fileSign: sign(zip), preference: '{}' };
    const packages = new ToolletPackages(join(folder, 'Toollets'));
    const prepared = packages.prepare(tool, new AbortController().signal);
    if (failure) await expect(prepared).rejects.toThrow(failure);
    else expect(await prepared).toBe(join(folder, 'Toollets', 'Tool'));
    expect(fetches).toBe(times);
    expect(readdirSync(join(folder, 'Toollets'))).toEqual(failure ? [] : ['Tool']);
    expect(existsSync(join(folder, 'Toollets', 'evil.js'))).toBe(false);
  });

  it('is not fetched for a name that is no folder of its own', async () => {
    const tool = { id: '1', name: '..', downLoadUri: `${address}/tool.zip`, fileSign: '', preference: '{}' };
    await expect(new ToolletPackages(folder).prepare(tool, new AbortController().signal)).rejects.toThrow('no name');
    expect(fetches).toBe(0);
  });
});

describe("a student's answer", () => {
  const answerWith = async (...urls: (string | undefined)[]) => {
    const fileInfos = urls.map((url) => ({ downloadInfo: { url } }) as { downloadInfo: object; file?: string });
    const message: ToolletMessage = { channel: 'Toollet.studentInput', meta: { type: 'file' }, data: { fileInfos } };
    await addFiles(message, new AbortController().signal);
    return fileInfos.map(({ file }) => file);
  };

  it('brings three files from public servers, up to a size', async () => {
    const file = Buffer.from('a picture');
    answers.set('/picture', { body: file });
    answers.set('/large', { body: Buffer.alloc(101) });
    answers.set('/inwards', { status: 302, headers: { location: address.replace('127.0.0.1', 'localhost') } });
    configStore().setItem('my.studentFileLimit', 100, false);
    const picture = `${address}/picture`;
    const content = file.toString('base64');
    expect(await answerWith(picture, picture, picture, picture)).toEqual([content, content, content, undefined]);
    expect(await answerWith(`${address}/large`, `${address}/missing`, `${address}/inwards`)).toEqual(['', '', '']);
    expect(await answerWith('http://10.0.0.1/', 'file:///etc/passwd', undefined)).toEqual(['', '', undefined]);
    expect(fetches).toBe(6);
  });

  it('waits for those before it', async () => {
    answers.set('/picture', { body: Buffer.from('a') });
    let [running, most] = [0, 0];
    server.on('request', (_request, response) => {
      most = Math.max(most, ++running);
      response.on('close', () => running--);
    });
    await Promise.all(Array.from({ length: 10 }, () => answerWith(`${address}/picture`)));
    expect([fetches, most]).toEqual([10, 1]);
  });

  it('waits no longer than a minute for one that never ends', async () => {
    answers.set('/endless', { isEndless: true });
    answers.set('/picture', { body: Buffer.from('a') });
    await withFakeTime(async (pass) => {
      const files = Promise.all([answerWith(`${address}/endless`), answerWith(`${address}/picture`)]);
      await pass(() => fetches === 1, 1);
      vi.advanceTimersByTime(60_000);
      expect(await files).toEqual([[''], [Buffer.from('a').toString('base64')]]);
    });
  });
});

it.each([
  ['/a.png', true],
  ['/missing.png', false],
])('tells the window whether all pictures have come, with %s: %s', async (path, downloadResult) => {
  answers.set('/a.png', { body: Buffer.from('\x89PNG', 'latin1') });
  const handler = new FileHandler(folder);
  const told = new Promise((done) => handler.onDownloaded.once('event', (...outcome) => done(outcome)));
  await handler.downLoadFileList([`${address}/a.png`, address + path], 3);
  expect(await told).toEqual([{ downloadResult }, 3]);
});
