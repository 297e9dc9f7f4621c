import { createHash } from 'node:crypto';
import { mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { startService, type Service } from '../index';
import { SharedRecord } from '../record';
import { testClient } from '../testing';
import { filesLogin } from './testing';

let folder: string;
let service: Service;
let record: SharedRecord;
let client: ReturnType<typeof testClient>;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'orvane-mts-'));
  service = await startService({ port: 0, dataDir: folder });
  record = await SharedRecord.open(folder);
  client = testClient(service.address);
});
afterEach(async () => {
  record.close();
  await service.close();
  await rm(folder, { recursive: true });
});

/** A client of the server as a signed-in person has it. */
async function open(name: string) {
  const { base, userId, mcode, cookie } = await filesLogin(client, record, name);
  const read = async (response: Response) => (await response.json()) as { res: number; url: string; mid: string };
  return {
    userId,
    mcode,
    cookie,
    async upload(fields: Record<string, string>, content = 'content') {
      const form = new FormData();
      const signature = createHash('sha256').update(content).digest('hex');
      for (const [name, value] of Object.entries({ signature, encryptFlag: 'false', mcode, ...fields })) form.set(name, value);
      form.set('file', new Blob([content]), 'a.png');
      return read(await fetch(`${base}/v2/upload?userid=${userId}`, { method: 'POST', headers: { cookie }, body: form }));
    },
    /** The file's text, or the code that refuses it. */
    async download(url: string, { code = mcode, as = cookie } = {}) {
      const response = await fetch(`${url}?${new URLSearchParams({ userid: userId, mcode: code })}`, { headers: { cookie: as } });
      return response.headers.get('x-him-errno') ?? response.text();
    },
    passOn: async (url: string, to: Record<string, string>) =>
      read(
        await fetch(`${base}/transfer?userid=${userId}`, {
          method: 'POST',
          headers: { 'content-type': 'application/json' },
          body: JSON.stringify({ url, mcode, ...to }),
        }),
      ),
    status: async (mid: string) => (await read(await fetch(`${base}/queryFileStatus?${new URLSearchParams({ userid: userId, mid, mcode })}`))).res,
  };
}

test('only those in a chat get its files, with a login and a code of their own', async () => {
  const [lena, omar, mei] = await Promise.all([open('lena'), open('omar'), open('mei')]);
  const { res, url } = await lena.upload({ uID: omar.userId });
  expect(res).toBe(0);
  expect(await Promise.all([lena, omar, mei].map((person) => person.download(url)))).toEqual(['content', 'content', '201']);
  expect(await omar.download(url, { code: lena.mcode })).toBe('1003');
  expect(await omar.download(url, { as: '' })).toBe('1003');
  expect(await omar.download(url, { as: lena.cookie })).toBe('1003');

  const group = record.groups.create({ name: 'Group', managerId: lena.userId, memberIds: [omar.userId] });
  const { url: inGroup } = await lena.upload({ groupID: group.id });
  record.groups.remove(group.id, lena.userId, [omar.userId]);
  expect(await Promise.all([omar, mei].map((person) => person.download(inGroup)))).toEqual(['content', '201']);
  expect(await omar.upload({ groupID: group.id })).toEqual({ res: 402 });
});

test('who has a file can pass it on, to a person or a group of theirs', async () => {
  const [lena, omar, mei] = await Promise.all([open('lena'), open('omar'), open('mei')]);
  const { url } = await lena.upload({ uID: omar.userId });
  const { url: forMei } = await omar.passOn(url, { toUID: mei.userId });
  expect(await Promise.all([mei.download(forMei), lena.download(forMei), mei.download(url)])).toEqual(['content', '201', '201']);
  expect((await mei.passOn(url, { toUID: mei.userId })).res).toBe(201);

  const group = record.groups.create({ name: 'Group', managerId: omar.userId, memberIds: [mei.userId] });
  const { url: inGroup } = await omar.passOn(url, { toGroupID: group.id });
  expect(await Promise.all([mei, lena].map((person) => person.download(inGroup)))).toEqual(['content', '201']);
  const { url: outOfGroup } = await mei.passOn(inGroup, { fromGroupID: group.id, toGroupID: lena.userId });
  expect(await lena.download(outOfGroup)).toBe('content');
  expect((await lena.passOn(url, { toGroupID: group.id })).res).toBe(402);
  service.control.mts.expireFiles();
  expect((await omar.passOn(url, { toUID: mei.userId })).res).toBe(202);
});

test('files stay over a restart until they expire; a changed one is not taken', async () => {
  const lena = await open('lena');
  expect(await lena.upload({ uID: lena.userId, signature: 'wrong' })).toEqual({ res: 301 });
  const { url } = await lena.upload({ uID: lena.userId });
  const { pathname } = new URL(url);
  await service.close();
  service = await startService({ port: 0, dataDir: folder });
  client = testClient(service.address);
  const again = await open('lena');
  expect(await again.download(service.address + pathname)).toBe('content');
  service.control.mts.expireFiles();
  expect(await again.download(service.address + pathname)).toBe('202');
  expect(await readdir(folder)).not.toContain('files');
});

test('a plain picture for a group is reviewed', async () => {
  const lena = await open('lena');
  const groupID = record.groups.create({ name: 'Group', managerId: lena.userId, memberIds: [] }).id;
  const { mid } = await lena.upload({ groupID });
  expect([await lena.status(mid), await lena.status(mid)]).toEqual([116, 0]);
  service.control.mts.review('held');
  expect(await lena.status(mid)).toBe(116);
  service.control.mts.review('refused');
  expect(await lena.status(mid)).toBe(117);
  const { mid: encrypted } = await lena.upload({ groupID, encryptFlag: 'true' });
  expect(await lena.status(encrypted)).toBe(0);
});
