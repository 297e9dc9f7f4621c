import { randomBytes } from 'node:crypto';
import { mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { createServer, type RequestListener } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { clientApiWorld } from '@/common/login/testing';
import { readDeviceWith } from '@/framework/common/device';
import { connectHttp } from '@/framework/common/http';
import { stateStore } from '@/framework/common/stores';
import { send } from '@/framework/main/http/send';
import { listen } from '@/framework/testing';
import { startService, type Service } from '../../../../service';
import type { Fault } from '../../../../service/control';
import { issueMCode } from '../../../../service/im/secrets';
import { SharedRecord } from '../../../../service/record';
import { testClient } from '../../../../service/testing';
import type { Download, Transfers, Upload } from '../../common/transfers';
import { FileAccess } from '../fileAccess';
import { messagingFiles } from '../files';
import { isMediaServer } from '../mediaServers';
import { openTransfers } from './index';

let folder: string;
let service: Service;
let record: SharedRecord;
let access: FileAccess;
let transfers: Transfers;
let person: { userId: string; mcode: string };

const received = () => readdir(join(folder, 'ReceiveFile'));
const upload = (path: string, options: Partial<Upload> = {}) =>
  transfers.upload({
    id: 'up',
    mcode: person.mcode,
    path,
    mimeType: 'application/pdf',
    chat: { chatType: 'chat', id: person.userId },
    isEncrypted: true,
    ...options,
  });
const download = (address: string, options: Partial<Download> = {}) =>
  transfers.download({
    id: 'down',
    mcode: person.mcode,
    address,
    groupId: '',
    senderId: person.userId,
    to: { folder: 'ReceiveFile', name: 'a.pdf' },
    ...options,
  });

const open = (patience?: number) => openTransfers({ userData: folder, access, isMediaServer, patience });

/** A file that the person has picked. */
async function pick(content: Uint8Array, name = 'mine.pdf'): Promise<string> {
  const path = join(folder, name);
  await writeFile(path, content);
  await access.pick([path]);
  return path;
}

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'orvane-transfers-'));
  service = await startService({ port: 0, dataDir: join(folder, 'service') });
  record = await SharedRecord.open(join(folder, 'service'));
  const client = testClient(service.address);
  const { userId, accessToken } = await client.signIn('lena');
  person = { userId, mcode: issueMCode(record, userId) };
  const { account, state } = clientApiWorld();
  account.setAccountInfo({ accessToken, userInfo: { userId } });
  state.setItem('my.rzp', { imUrl: { mtsServerUrl: client.addresses.mtsServerUrl } });
  readDeviceWith(async () => ({ uuid: 'device', model: '' }));
  connectHttp({ send });
  access = new FileAccess(folder);
  await messagingFiles({ access, desktop: vi.fn() as never, window: vi.fn() }).createFolders();
  transfers = await open();
});
afterEach(async () => {
  record.close();
  await service.close();
  await rm(folder, { recursive: true });
});

test.each([true, false])('a file comes as it went, and each under a name of its own (encrypted: %s)', async (isEncrypted) => {
  const content = randomBytes(1_000_003);
  const told: [string, number][] = [];
  transfers.onProgress.on('event', (id: string, percent: number) => told.push([id, percent]));
  const { res, url, filekey, iv } = await upload(await pick(content), { isEncrypted });
  expect(res).toBe(0);
  const stored = await readFile(join(folder, 'service/files', url.split('/').at(-1)!));
  expect(stored.equals(content)).toBe(!isEncrypted);
  const key = isEncrypted ? { filekey, iv } : undefined;
  for (const name of ['a.pdf', 'a(1).pdf']) {
    const { path, size } = await download(url, { key });
    expect([path, size]).toEqual([join(folder, 'ReceiveFile', name), content.length]);
    expect((await readFile(path)).equals(content)).toBe(true);
  }
  expect(told.filter(([id]) => id === 'up').at(-1)).toEqual(['up', 100]);
  expect(told.filter(([id]) => id === 'down').at(-1)).toEqual(['down', 100]);
  expect(await readdir(join(folder, 'transfers'))).toEqual([]);
});

test('a file that was changed on its way leaves nothing, nor does one that has expired', async () => {
  const { url, filekey, iv } = await upload(await pick(randomBytes(500_000)));
  const place = join(folder, 'chosen.pdf');
  await writeFile(place, '');
  await access.offerPlace(place);
  await expect(stat(place)).rejects.toThrow('ENOENT');
  const stored = join(folder, 'service/files', url.split('/').at(-1)!);
  const content = await readFile(stored);
  content[1000]! ^= 1;
  await writeFile(stored, content);
  await expect(download(url, { key: { filekey, iv }, to: { place } })).rejects.toThrow();
  await expect(stat(place)).rejects.toThrow('ENOENT');
  await service.control.mts.expireFiles();
  expect(await download(url, { key: { filekey, iv } })).toEqual({ res: 202, path: '', size: 0 });
  expect([await received(), await readdir(join(folder, 'transfers'))]).toEqual([[], []]);
});

test.each<[string, Fault]>([
  ['is full', { path: '', status: 500, body: { error: 'disk full' } }],
  ['is behind a broken gateway', { path: '', status: 502, body: { res: 0, url: 'x' } }],
  ['says nothing', { path: '', status: 200 }],
  ['is a hotel', { path: '', body: '<html>Sign in</html>' }],
  ['names no file', { path: '', body: { res: 0 } }],
  ['has no code', { path: '', body: { url: 'x' } }],
])('a server that %s has taken no file, and passed none on', async (_, fault) => {
  const path = await pick(randomBytes(10));
  for (const way of ['v2/upload', 'transfer']) service.control.fault({ ...fault, path: `/mts/${way}` });
  await expect(upload(path)).rejects.toThrow(/answer|file/);
  const passedOn = transfers.passOn({ id: 'on', mcode: person.mcode, url: 'x', fromGroupId: '', chat: { chatType: 'chat', id: person.userId } });
  await expect(passedOn).rejects.toThrow(/answer|file/);
});

test('half a file, an empty one and somebody else’s page are no file; a photo may have lost what says where it was taken', async () => {
  const content = randomBytes(300_000);
  const { url } = await upload(await pick(content), { isEncrypted: false });
  const { length: size } = content;
  for (const body of [content.subarray(0, size / 2), Buffer.alloc(0), '<html>Sign in</html>']) {
    service.control.fault({ path: '/mts/files', body, times: 1 });
    await expect(download(url, { size })).rejects.toThrow('not all of it');
  }
  expect(await received()).toEqual([]);
  const photo = Buffer.concat([Buffer.from('ffd8ffe0', 'hex'), content]);
  for (const [body, isWhole] of [[photo.subarray(0, size / 2), false], [photo.subarray(0, size - 9000), true]] as const) {
    service.control.fault({ path: '/mts/files', body, times: 1 });
    const answer = download(url, { size, to: { folder: 'ReceiveFile', name: 'a.jpg' } });
    await (isWhole ? expect(answer).resolves.toMatchObject({ res: 0 }) : expect(answer).rejects.toThrow('not all of it'));
  }
  expect(await received()).toEqual(['a.jpg']);
  expect(await download(url)).toMatchObject({ res: 0, size });
});

test('only what the person has picked leaves the computer, and only what they have chosen is written', async () => {
  await expect(upload(join(folder, 'service/service.db'))).rejects.toThrow('none of the messaging folders');
  const path = await pick(Buffer.from('content'));
  // Also after a restart.
  access = new FileAccess(folder);
  expect(await access.readable(path)).toBe(path);
  const { url } = await upload(path, { isEncrypted: false });
  await expect(download(url, { to: { place: path } })).rejects.toThrow('no such place');
  await expect(download(url, { to: { folder: 'ReceiveFile', name: '../a.pdf' } })).rejects.toThrow('name');
});

test('cookie and access code go to no other server, also when ours leads there', async () => {
  const asked: string[] = [];
  const start = async (answer: RequestListener) => {
    const server = createServer(answer);
    onTestFinished(() => void server.close());
    return listen(server);
  };
  const stranger = await start((request, response) => void (asked.push(request.url!), response.end('x')));
  const ours = await start((request, response) => {
    if (request.url!.includes('/login')) response.end('{"errcode":0}');
    else response.writeHead(302, { location: `${stranger}/mts/file` }).end();
  });
  stateStore().setItem('my.rzp', { imUrl: { mtsServerUrl: `${ours}/mts` } });
  for (const address of [`${stranger}/mts/file`, `${ours}/mts/../file`, `${ours}/mtsfile`, 'file:///etc/passwd', 'x']) {
    await expect(download(address), address).rejects.toThrow(/elsewhere|Invalid/);
  }
  await expect(download(`${ours}/mts/file`)).rejects.toThrow('Nothing is fetched');
  expect(asked).toEqual([]);
});

test('a transfer that falls silent or is cancelled ends', async () => {
  const path = await pick(randomBytes(100_000));
  service.control.fault({ path: '/mts/v2/upload', delay: 60_000 });
  transfers = await open(300);
  await expect(upload(path)).rejects.toThrow();
  service.control.clearFaults();
  transfers = await open();
  const { url } = await upload(path, { isEncrypted: false });
  service.control.fault({ path: '/mts/files', delay: 60_000 });
  const cancelled = expect(download(url)).rejects.toThrow();
  transfers.cancel('down');
  await cancelled;
  expect(await received()).toEqual([]);
});
