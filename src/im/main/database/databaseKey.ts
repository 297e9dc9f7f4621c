import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { copyFile, readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { scopedLogger } from '@/framework/common/logger';
import { brokenName, replaceFile } from '@/platform/files/main/replaceFile';
import type { KeyStore, KeyStoreParameters } from '@/platform/keystore/main/keyStore';
import { databasePath, putDatabaseAside, userDigest } from './files';

const log = scopedLogger('database/security', 'imsns');

const SEEDS_FILE = 'dbInfoFileT';
/** In an older protection; only read, and only where the other one is missing. */
const EARLIER_SEEDS_FILE = 'dbInfoFile';

const ATTEMPTS = 4;
const PAUSE = 100;

/** Of the parameters of the key store, those that the account and its routes decide. */
export type KeyServiceAccess = Pick<
  KeyStoreParameters,
  'appId' | 'accessToken' | 'serCountry' | 'baseUrl' | 'proxy' | 'reporterInstance'
>;

export interface KeyOptions {
  /** The user-data folder. */
  folder: string;
  keyStore: KeyStore;
  /** Asked at every opening. */
  keyServiceAccess(): KeyServiceAccess | Promise<KeyServiceAccess>;
}

/** A user's database key, encrypted under the user's seed. */
interface SeedEntry {
  seed: string;
  ivKey: string;
  encryMsg: string;
}

type Seeds = Record<string, SeedEntry>;

export interface SettledKey {
  /** None where neither a stored key nor a seed for a new one can be had. */
  secret?: string;
  /** Names of the files that were put aside. */
  putAside: string[];
}

/**
 * Finds the key of a user's database, or makes one. A database whose key is lost and a seeds file with a damaged entry
 * are kept under other names: the key store may be able to read them again one day.
 */
export async function settleKey(options: KeyOptions, userId: string): Promise<SettledKey> {
  const seed = await askForSeed(options, userId);
  const stored = await storedKey(options, userId);
  if (stored.secret) return { secret: stored.secret, putAside: [] };
  if (!seed) return { putAside: [] };
  try {
    return await makeKey(options, userId, seed, stored.isDamaged);
  } catch (error) {
    log.error('encrypt failed! ', error);
    return { putAside: [] };
  }
}

async function askForSeed(options: KeyOptions, userId: string): Promise<string> {
  const write = (level: 'debug' | 'warn' | 'error') => (tag: string, message: string) =>
    log[level](`INITSQL---[${tag}]-----${message}`);
  try {
    const seed = await options.keyStore.initKeyStore({
      ...(await options.keyServiceAccess()),
      uid: userId,
      transactionId: randomUUID(),
      logInstance: { d: write('debug'), w: write('warn'), e: write('error'), i: () => undefined },
      dataPath: options.folder,
      env: 'prod',
    });
    log.info('init seed success!');
    return seed;
  } catch (error) {
    log.error('init seed fail!', error);
    return '';
  }
}

async function storedKey(options: KeyOptions, userId: string): Promise<{ secret?: string; isDamaged?: boolean }> {
  for (let attempt = 1; ; attempt++) {
    try {
      const entry = (await loadSeeds(options))[userDigest(userId)];
      if (!entry) return {};
      const { seed, encryMsg: src, ivKey: iv } = entry;
      const secret = keyText(await options.keyStore.decrypt({ seed, src, iv, aesAlg: 1 }));
      log.info('encrypt success!');
      return { secret };
    } catch (error) {
      log.error('encrypt failed! ', error);
      if (attempt === ATTEMPTS) return { isDamaged: true };
      await pause(PAUSE);
    }
  }
}

async function makeKey(options: KeyOptions, userId: string, seed: string, isDamaged = false): Promise<SettledKey> {
  const { folder, keyStore } = options;
  const key = keyStore.randomBytes(32);
  const ivKey = keyStore.randomBytes(12);
  const encryMsg = await keyStore.encrypt({ seed, src: key, iv: ivKey, aesAlg: 1 });
  log.info('encrypt success!');

  const putAside: string[] = [];
  const path = join(folder, SEEDS_FILE);
  if (isDamaged && existsSync(path)) {
    const aside = brokenName(path);
    await copyFile(path, aside);
    putAside.push(basename(aside));
  }
  // The other users' entries go on; where the whole file is damaged, there are none.
  const others = await loadSeeds(options).catch((error: unknown) => {
    if (isDamaged) return {};
    throw error;
  });
  const seeds: Seeds = { ...others, [userDigest(userId)]: { seed, ivKey, encryMsg } };
  await replaceFile(path, keyStore.tpkEncrypt(Buffer.from(JSON.stringify(seeds)).toString('base64')), 0o600);

  const database = await putDatabaseAside(databasePath(folder, userId));
  if (database) putAside.push(database);
  return { secret: keyText(key), putAside };
}

async function loadSeeds({ folder, keyStore }: KeyOptions): Promise<Seeds> {
  await keyStore.tpkInit(folder);
  const path = join(folder, SEEDS_FILE);
  const earlier = join(folder, EARLIER_SEEDS_FILE);
  let json: string;
  if (existsSync(path)) {
    log.info('new Seeds file is exists');
    json = Buffer.from(keyStore.tpkDecrypt(await readFile(path, 'utf8')), 'base64').toString();
  } else if (existsSync(earlier)) {
    log.info('old Seeds file is exists');
    json = Buffer.from(keyStore.cngDecrypt(await readFile(earlier, 'utf8')), 'base64').toString('latin1');
  } else {
    log.info('Seeds file is not exists');
    return {};
  }
  const seeds: unknown = JSON.parse(json);
  if (typeof seeds !== 'object' || !seeds || Array.isArray(seeds)) throw new Error('The seeds file holds no seeds');
  return seeds as Seeds;
}

/** The passphrase of the database: stored ones open with exactly this form. */
function keyText(key: string): string {
  const bytes = Buffer.from(key, 'base64');
  if (bytes.length !== 32) throw new Error('The database key has not its length');
  return `x${bytes.toString('hex').toUpperCase()}`;
}
