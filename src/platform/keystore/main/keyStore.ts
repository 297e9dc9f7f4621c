import { createCipheriv, createDecipheriv, createHmac, hkdfSync, randomBytes } from 'node:crypto';
import { readFile, rename } from 'node:fs/promises';
import { join } from 'node:path';
import { brokenName, replaceFile } from '@/platform/files/main/replaceFile';

/** What the key index service is told about the user and the way to it. */
export interface KeyStoreParameters {
  appId: string;
  uid: string;
  accessToken: string;
  transactionId: string;
  logInstance: Record<'d' | 'i' | 'w' | 'e', (tag: string, message: string) => void>;
  /** The user-data folder. */
  dataPath: string;
  env: string;
  serCountry: string;
  reporterInstance: { report: (id: string, label: string, body: unknown, flag?: boolean) => void };
  baseUrl: string;
  proxy?: { state: true; host: string; port: number | string; auth?: { username: string; password: string } };
}

export interface CipherInput {
  seed: string;
  src: string;
  /** Base64 of 12 bytes, new for every text that is encrypted. */
  iv: string;
  /** 1: AES-256 in GCM, the only one. */
  aesAlg: 1;
}

const KEY_FILE = 'installation.key';
const KEY_SIZE = 32;
const IV_SIZE = 12;
const TAG_SIZE = 16;

/**
 * Encrypts what the application keeps on this machine. Everything rests on one random key for each installation, in a
 * file of the user-data folder that its owner alone can read: whoever copies the other files can't read them.
 */
export class KeyStore {
  private key?: Buffer;
  private loading?: Promise<void>;

  /** Loads or makes the installation's key. All other calls but `randomBytes` need it; further calls change nothing. */
  tpkInit(userDataFolder: string): Promise<void> {
    if (!userDataFolder) return Promise.reject(new Error('The key store needs the user-data folder'));
    this.loading ??= loadKey(join(userDataFolder, KEY_FILE)).then(
      (key) => void (this.key = key),
      (error: unknown) => {
        this.loading = undefined;
        throw error;
      },
    );
    return this.loading;
  }

  /** Takes Base64 text and gives its stored form. */
  tpkEncrypt(text: string): string {
    const iv = randomBytes(IV_SIZE);
    return Buffer.concat([iv, seal(this.derive('stored'), iv, Buffer.from(text, 'base64'))]).toString('base64');
  }

  /** Throws when the text was not encrypted here or was changed. */
  tpkDecrypt(stored: string): string {
    const bytes = Buffer.from(stored, 'base64');
    return unseal(this.derive('stored'), bytes.subarray(0, IV_SIZE), bytes.subarray(IV_SIZE)).toString('base64');
  }

  /** Reads the scheme that came before `tpkEncrypt`. No installation ever wrote it, so nothing can be read. */
  readonly cngDecrypt: (stored: string) => string = () => {
    throw new Error('The value is in neither form that this installation can decrypt');
  };

  /** The user's seed: the same at every start of this installation, and another one for each user. */
  async initKeyStore({ appId, uid, dataPath }: KeyStoreParameters): Promise<string> {
    await this.tpkInit(dataPath);
    return createHmac('sha256', this.derive('seed')).update(JSON.stringify([appId, uid])).digest('base64');
  }

  async encrypt({ seed, src, iv }: CipherInput): Promise<string> {
    return seal(this.derive('user', seed), Buffer.from(iv, 'base64'), Buffer.from(src)).toString('base64');
  }

  async decrypt({ seed, src, iv }: CipherInput): Promise<string> {
    return unseal(this.derive('user', seed), Buffer.from(iv, 'base64'), Buffer.from(src, 'base64')).toString();
  }

  /** Base64 of that many random bytes. */
  randomBytes(count: number): string {
    return randomBytes(count).toString('base64');
  }

  private derive(purpose: string, salt = ''): Buffer {
    if (!this.key) throw new Error('The key store was used before tpkInit had ended');
    return Buffer.from(hkdfSync('sha256', this.key, salt, purpose, KEY_SIZE));
  }
}

export const keyStore = new KeyStore();

async function loadKey(path: string): Promise<Buffer> {
  const stored = await readFile(path).catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return undefined;
    throw error;
  });
  if (stored?.length === KEY_SIZE) return stored;
  if (stored) await rename(path, brokenName(path));
  const key = randomBytes(KEY_SIZE);
  await replaceFile(path, key, 0o600);
  return key;
}

function seal(key: Buffer, iv: Buffer, plain: Buffer): Buffer {
  const cipher = createCipheriv('aes-256-gcm', key, iv);
  return Buffer.concat([cipher.update(plain), cipher.final(), cipher.getAuthTag()]);
}

function unseal(key: Buffer, iv: Buffer, sealed: Buffer): Buffer {
  const end = Math.max(0, sealed.length - TAG_SIZE);
  const decipher = createDecipheriv('aes-256-gcm', key, iv, { authTagLength: TAG_SIZE });
  decipher.setAuthTag(sealed.subarray(end));
  return Buffer.concat([decipher.update(sealed.subarray(0, end)), decipher.final()]);
}
