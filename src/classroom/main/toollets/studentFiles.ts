import { buffer } from 'node:stream/consumers';
import { isSafeAddress } from '@/common/safeAddress';
import { configStore, scopedLogger } from '@/framework/main';
import { openDownload } from '@/framework/main/http';
import type { ToolletMessage } from '../../common/toollets';

const logger = scopedLogger('classroom-toollet-handler', 'classroom');

const FILE_LIMIT = 20 * 1024 * 1024;
/** Files of one message. Clients send fewer. */
const MOST_FILES = 20;

interface FileInfo {
  downloadInfo?: { url?: unknown };
  /** The content in Base64, added here; empty when it can't be had. */
  file?: string;
}

/** Adds the contents of the files that a student has sent. Files that can't be fetched don't stop the message. */
export async function addFiles({ meta, data }: ToolletMessage): Promise<void> {
  const fileInfos: unknown = Object(data).fileInfos;
  if (meta.type !== 'file' || !Array.isArray(fileInfos)) return;
  const maxSize = configStore().getItem('my.studentFileLimit') ?? FILE_LIMIT;
  for (const info of fileInfos.slice(0, MOST_FILES) as FileInfo[]) {
    const url = info?.downloadInfo?.url;
    if (typeof url !== 'string' || !url) {
      logger.warn('a file without an address');
      continue;
    }
    try {
      // Students name these addresses, so they lead to public servers only.
      info.file = (await buffer(await openDownload(url, { isAllowed: isSafeAddress, maxSize }))).toString('base64');
    } catch (error) {
      logger.error("A student's file could not be fetched:", error);
      info.file = '';
    }
  }
}
