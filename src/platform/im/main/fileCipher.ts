import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { IV_SIZE, KEY_SIZE, TAG_SIZE, type FileKey } from '../common/fileFormat';

const ALGORITHM = 'aes-256-gcm';

type Content = AsyncIterable<Uint8Array>;

export function newFileKey(): FileKey {
  return { filekey: randomBytes(KEY_SIZE).toString('base64'), iv: randomBytes(IV_SIZE).toString('base64') };
}

/** The same as the module's `encryptFile`, for a file of any size. */
export async function* encrypted(content: Content, key: FileKey): AsyncGenerator<Uint8Array> {
  const cipher = createCipheriv(ALGORITHM, ...partsOf(key));
  for await (const part of content) yield cipher.update(part);
  yield Buffer.concat([cipher.final(), cipher.getAuthTag()]);
}

/** Fails at the end when the content was changed: nothing that came before may be used then. */
export async function* decrypted(content: Content, key: FileKey): AsyncGenerator<Uint8Array> {
  const cipher = createDecipheriv(ALGORITHM, ...partsOf(key), { authTagLength: TAG_SIZE });
  // The last bytes are no content.
  let last = Buffer.alloc(0);
  for await (const part of content) {
    const all = Buffer.concat([last, part]);
    last = all.subarray(Math.max(0, all.length - TAG_SIZE));
    yield cipher.update(all.subarray(0, all.length - last.length));
  }
  cipher.setAuthTag(last);
  yield cipher.final();
}

function partsOf({ filekey, iv }: FileKey): [key: Buffer, iv: Buffer] {
  return [Buffer.from(filekey, 'base64'), Buffer.from(iv, 'base64')];
}
