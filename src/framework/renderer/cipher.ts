import { CIPHER, type StoredValueCipher } from '../common/cipher';
import { client } from './client';

const service = client.getService(CIPHER);

export const tranEncrypt: StoredValueCipher['tranEncrypt'] = async (text) => text && (await service.tranEncrypt(text))[0];

export const tranDecrypt: StoredValueCipher['tranDecrypt'] = async (stored, store, keyPath) =>
  stored && (await service.tranDecrypt(stored, store, keyPath))[0];
