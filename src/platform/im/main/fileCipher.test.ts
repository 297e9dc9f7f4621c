/*
 * Seals random bytes with the streaming cipher and opens them with the whole-file one, then goes
 * the other way, and last flips one bit to see the streaming decryption reject.
 */
import { randomBytes } from 'node:crypto';
import { buffer } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import { decryptFile, encryptFile } from '../renderer/cipher';
import { decrypted, encrypted, newFileKey } from './fileCipher';

async function* parts(content: Uint8Array, size: number) {
  for (let at = 0; at < content.length; at += size) yield content.subarray(at, at + size);
}

// Parts of 1 and 15 bytes are shorter than the 16-byte GCM tag, which `decrypted` must then gather
// from several parts.
test.each([1, 15, 16, 17, 5000])('controller and module read each other’s files, in parts of %i bytes', async (size) => {
  const content = new Uint8Array(randomBytes(3000));
  const key = newFileKey();
  const sealed = await buffer(encrypted(parts(content, size), key));
  expect(Buffer.from(await decryptFile(new Uint8Array(sealed), key)).equals(content)).toBe(true);
  const file = await encryptFile(content);
  expect((await buffer(decrypted(parts(file.data, size), file))).equals(content)).toBe(true);
  file.data[0]! ^= 1;
  await expect(buffer(decrypted(parts(file.data, size), file))).rejects.toThrow();
});
