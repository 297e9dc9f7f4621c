import { FILE_VERSION, IV_SIZE, KEY_SIZE, type FileKey } from '../common/fileFormat';
import type { Body, Conversation } from '../common/protocol';
import type { EncryptedFile } from '../common/types';
import type { Connection } from './connection';

const ALGORITHM = 'AES-GCM';

type Sealed = Exclude<Body, { fields: unknown }>;
export type Bytes = ArrayBuffer | Uint8Array<ArrayBuffer>;

interface ConversationKey {
  version: string;
  key: CryptoKey;
}

/** The message was encrypted with a key that the service no longer knows, or was changed on its way. */
export class Unreadable extends Error {}

/** Encrypts messages with the keys that the service gives to a conversation's members, asked for once a connection. */
export class MessageCipher {
  readonly #connection: Connection;
  readonly #keys = new Map<string, Promise<ConversationKey>>();

  constructor(connection: Connection) {
    this.#connection = connection;
  }

  /** The message's id is sealed in, so that no text can be put under another message's name. */
  async seal(conversation: Conversation, messageId: string, text: string): Promise<Sealed> {
    const { version, key } = await this.#keyOf(conversation);
    const iv = crypto.getRandomValues(new Uint8Array(IV_SIZE));
    const additionalData = new TextEncoder().encode(messageId);
    const content = await crypto.subtle.encrypt(
      { name: ALGORITHM, iv, additionalData },
      key,
      new TextEncoder().encode(text),
    );
    return { keyVersion: version, iv: toBase64(iv), content: toBase64(new Uint8Array(content)) };
  }

  async unseal(conversation: Conversation, messageId: string, { keyVersion, iv, content }: Sealed): Promise<string> {
    const { version, key } = await this.#keyOf(conversation);
    if (version !== keyVersion) throw new Unreadable(`The key ${keyVersion} is unknown`);
    const additionalData = new TextEncoder().encode(messageId);
    try {
      const algorithm = { name: ALGORITHM, iv: fromBase64(iv), additionalData };
      return new TextDecoder().decode(await crypto.subtle.decrypt(algorithm, key, fromBase64(content)));
    } catch {
      throw new Unreadable('The message does not fit its key');
    }
  }

  #keyOf({ chatType, id }: Conversation): Promise<ConversationKey> {
    const name = `${chatType}/${id}`;
    let key = this.#keys.get(name);
    if (!key) {
      key = this.#connection
        .request('key', { chatType, id })
        .then(async ({ version, key: bytes }) => ({ version, key: await importKey(bytes) }));
      this.#keys.set(name, key);
      key.catch(() => this.#keys.delete(name));
    }
    return key;
  }
}

/** The key travels inside the message, which is encrypted itself; so a file can be forwarded as it is. */
export async function encryptFile(bytes: Bytes): Promise<EncryptedFile> {
  const filekey = toBase64(crypto.getRandomValues(new Uint8Array(KEY_SIZE)));
  const iv = crypto.getRandomValues(new Uint8Array(IV_SIZE));
  const data = await crypto.subtle.encrypt({ name: ALGORITHM, iv }, await importKey(filekey), bytes);
  return { cryptoVersion: FILE_VERSION, data: new Uint8Array(data), filekey, iv: toBase64(iv) };
}

export async function decryptFile(
  bytes: Bytes,
  { filekey, iv }: FileKey,
): Promise<Uint8Array<ArrayBuffer>> {
  const algorithm = { name: ALGORITHM, iv: fromBase64(iv) };
  return new Uint8Array(await crypto.subtle.decrypt(algorithm, await importKey(filekey), bytes));
}

function importKey(base64: string): Promise<CryptoKey> {
  return crypto.subtle.importKey('raw', fromBase64(base64), ALGORITHM, false, ['encrypt', 'decrypt']);
}

function toBase64(bytes: Uint8Array): string {
  let text = '';
  for (const byte of bytes) text += String.fromCharCode(byte);
  return btoa(text);
}

function fromBase64(text: string): Uint8Array<ArrayBuffer> {
  return Uint8Array.from(atob(text), (character) => character.charCodeAt(0));
}
