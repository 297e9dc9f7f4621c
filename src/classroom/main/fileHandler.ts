import { join } from 'node:path';
import { EventEmitter } from '@/framework/common/events';
import { scopedLogger } from '@/framework/main';
import { BackgroundPictures } from '@/main/backgroundPictures';
import type { FileHandlerService } from '../common/files';

const logger = scopedLogger('FileHandler', 'classroom');

export class FileHandler implements FileHandlerService {
  readonly onDownloaded: FileHandlerService['onDownloaded'] = new EventEmitter<'event'>();
  readonly pictures: BackgroundPictures;

  constructor(userData: string) {
    this.pictures = new BackgroundPictures(join(userData, 'ReceiveImage'));
  }

  async downLoadFileList(addresses: string[], windowId: number): Promise<void> {
    if (!Array.isArray(addresses)) return logger.info('UrlArray is invalid.');
    const downloadResult = await this.pictures.fetch(addresses);
    logger.info('download result:', downloadResult);
    this.onDownloaded.emit('event', { downloadResult }, windowId);
  }
}
