import { mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { KeyStore, type KeyStoreParameters } from './keyStore';

let folder: string;
beforeEach(async () => void (folder = await mkdtemp(join(tmpdir(), 'keystore-'))));
afterEach(() => rm(folder, { recursive: true }));

const opened = async () => {
  const store = new KeyStore();
  await store.tpkInit(folder);
  return store;
};
const user = (uid: string) => ({ appId: 'app', uid, dataPath: folder }) as KeyStoreParameters;
const base64 = (text: string) => Buffer.from(text).toString('base64');

test('what one start encrypts the next one reads, and another installation does not', async () => {
  const first = await opened();
  const stored = first.tpkEncrypt(base64('пароль'));
  expect(first.tpkEncrypt(base64('пароль'))).not.toBe(stored);
  const again = await opened();
  expect(again.tpkDecrypt(stored)).toBe(base64('пароль'));

  await rm(join(folder, 'installation.key'));
  const other = await opened();
  expect(() => other.tpkDecrypt(stored)).toThrow();
  expect(() => other.tpkDecrypt('')).toThrow();
  expect(() => again.tpkDecrypt(`AAAA${stored.slice(4)}`)).toThrow();
  expect(() => again.cngDecrypt(stored)).toThrow(/neither form/);
  expect(() => new KeyStore().tpkEncrypt('AAAA')).toThrow(/before tpkInit/);
});

test('a seed belongs to one user and comes again', async () => {
  const store = await opened();
  const seed = await store.initKeyStore(user('1'));
  expect(await (await opened()).initKeyStore(user('1'))).toBe(seed);
  const otherSeed = await store.initKeyStore(user('2'));
  expect(otherSeed).not.toBe(seed);

  const iv = store.randomBytes(12);
  const src = await store.encrypt({ seed, src: 'a key', iv, aesAlg: 1 });
  expect(await store.decrypt({ seed, src, iv, aesAlg: 1 })).toBe('a key');
  await expect(store.decrypt({ seed: otherSeed, src, iv, aesAlg: 1 })).rejects.toThrow();
});

test('the key file is its owner’s alone; a damaged one is kept aside', async () => {
  await opened();
  const path = join(folder, 'installation.key');
  if (process.platform !== 'win32') expect((await stat(path)).mode & 0o777).toBe(0o600);
  await writeFile(path, 'half');
  await opened();
  const aside = (await readdir(folder)).find((name) => name.startsWith('installation.broken-'));
  expect(await readFile(join(folder, aside!), 'utf8')).toBe('half');
  expect((await readFile(path)).length).toBe(32);
});
