import { serviceKey } from './service';
import { MAIN_WINDOW } from './windows';
import type { StoreType } from './stores';

/** The form in which the stores hold what must not be readable in their files. The keys never leave the controller. */
export interface StoredValueCipher {
  /** The stored form of a text; an empty text stays as it is. */
  tranEncrypt(text: string): Promise<string>;
  /**
   * The text back. One that was stored in an earlier form is stored anew at `keyPath` when that is given. Fails for
   * what this installation didn't encrypt.
   */
  tranDecrypt(stored: string, store?: StoreType, keyPath?: string): Promise<string>;
}

export const CIPHER = serviceKey<StoredValueCipher>('stored-value-cipher', MAIN_WINDOW);
