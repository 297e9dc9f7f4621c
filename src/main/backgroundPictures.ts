import { existsSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { pictureType } from '@/common/pictureType';
import { isPlainName } from '@/common/plainName';
import { isSafeAddress } from '@/common/safeAddress';
import { scopedLogger } from '@/framework/main';
import { openDownload } from '@/framework/main/http';
import { replaceFile } from '@/platform/files/main/replaceFile';
import type { RequestHandler } from '@/platform/runtime/main';
import { pictureHandler } from './pictureHandler';

const logger = scopedLogger('backgroundPictures');

/** Bytes. */
const LARGEST = 20 * 1024 * 1024;

/** Pictures that people put behind themselves, in a folder of their own. Their names are the ends of their addresses. */
export class BackgroundPictures {
  constructor(private readonly folder: string) {}

  /** Answers whether all are there now; those that are already are fetched only `anew`. */
  async fetch(addresses: readonly string[], anew = true): Promise<boolean> {
    const fetched = await Promise.all([...new Set(addresses)].map((address) => this.#fetch(address, anew)));
    return fetched.every(Boolean);
  }

  /** Gives them to pages, by their names. */
  readonly handler: RequestHandler = pictureHandler(async (name) => this.#pathOf(name));

  async #fetch(address: string, anew: boolean): Promise<boolean> {
    const name = address.slice(Math.max(address.lastIndexOf('/'), address.lastIndexOf('\\')) + 1);
    try {
      const path = this.#pathOf(name);
      if (!anew && existsSync(path)) return true;
      const picture = await buffer(await openDownload(address, { isAllowed: isSafeAddress, maxSize: LARGEST }));
      // An error page may come as an answer like any other.
      if (!pictureType(picture)) throw new Error('The server has sent no picture');
      await mkdir(this.folder, { recursive: true });
      await replaceFile(path, picture);
      logger.info('downloaded', name);
      return true;
    } catch (error) {
      logger.error('not downloaded:', name, error);
      return false;
    }
  }

  #pathOf(name: string): string {
    if (!isPlainName(name)) throw new Error('No file has such a name');
    return join(this.folder, name);
  }
}
