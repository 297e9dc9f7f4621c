import { keyStore } from '@/platform/keystore/main/keyStore';
import type { StoredValueCipher } from '../common/cipher';
import { configStore, stateStore, type StoreService, type StoreType } from '../common/stores';

let folder = '';

/** Says where the installation's key is. It is loaded when it is first needed. */
export function keepKeyIn(userData: string): void {
  folder = userData;
}

export const tranEncrypt: StoredValueCipher['tranEncrypt'] = async (text) => {
  if (!text) return text;
  await keyStore.tpkInit(folder);
  return keyStore.tpkEncrypt(Buffer.from(text).toString('base64'));
};

export const tranDecrypt: StoredValueCipher['tranDecrypt'] = async (stored, store, keyPath) => {
  if (!stored) return stored;
  await keyStore.tpkInit(folder);
  return Buffer.from(decrypt(stored, store, keyPath), 'base64').toString();
};

function decrypt(stored: string, store?: StoreType, keyPath?: string): string {
  try {
    return keyStore.tpkDecrypt(stored);
  } catch {
    const text = keyStore.cngDecrypt(stored);
    if (store && keyPath) {
      const target: Pick<StoreService, 'setItem'> = store === 'config' ? configStore() : stateStore();
      target.setItem(keyPath, keyStore.tpkEncrypt(text), true);
    }
    return text;
  }
}
