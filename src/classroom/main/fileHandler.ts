import { createWriteStream } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { EventEmitter } from '@/framework/common/events';
import { scopedLogger } from '@/framework/main';
import { openDownload } from '@/framework/main/http';
import type { FileHandlerService } from '../common/files';
import { isPlainName } from './plainName';

const logger = scopedLogger('FileHandler', 'classroom');

export class FileHandler implements FileHandlerService {
  readonly onDownloaded: FileHandlerService['onDownloaded'] = new EventEmitter<'event'>();
  readonly #folder: string;

  constructor(userData: string) {
    this.#folder = join(userData, 'ReceiveImage');
  }

  async downLoadFileList(addresses: string[], windowId: number): Promise<void> {
    if (!Array.isArray(addresses)) return logger.info('UrlArray is invalid.');
    const results = await Promise.all([...new Set(addresses)].map((address) => this.#fetch(address)));
    const downloadResult = results.every(Boolean);
    logger.info('download result:', downloadResult);
    this.onDownloaded.emit('event', { downloadResult }, windowId);
  }

  async #fetch(address: string): Promise<boolean> {
    // The pages seek the file under this name.
    const name = address.slice(Math.max(address.lastIndexOf('/'), address.lastIndexOf('\\')) + 1);
    if (!isPlainName(name)) {
      logger.error('refused a file name:', name);
      return false;
    }
    const file = join(this.#folder, name);
    try {
      const content = await openDownload(address);
      await mkdir(this.#folder, { recursive: true });
      await pipeline(content, createWriteStream(file));
      logger.info('downloaded', name);
      return true;
    } catch (error) {
      logger.error('not downloaded:', name, error);
      await rm(file, { force: true });
      return false;
    }
  }
}
