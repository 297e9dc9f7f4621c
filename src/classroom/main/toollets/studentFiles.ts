import { buffer } from 'node:stream/consumers';
import { isSafeAddress } from '@/common/safeAddress';
import { serial } from '@/common/serial';
import { configStore, scopedLogger } from '@/framework/main';
import { openDownload } from '@/framework/main/http';
import { ANSWER_PICTURES, type ToolletMessage } from '../../common/toollets';

const logger = scopedLogger('classroom-toollet-handler', 'classroom');

const FILE_LIMIT = ANSWER_PICTURES.largest * 1024 * 1024;
/** Milliseconds for all pictures of an answer: those of the others wait. */
const PATIENCE = 60_000;

interface FileInfo {
  downloadInfo?: { url?: unknown };
  /** The content in Base64, added here; empty when it can't be had. */
  file?: string;
}

const inTurn = serial();

/**
 * Adds the contents of the files that a student has sent. Files that can't be fetched don't stop the message. Answers wait for each
 * other: those of a whole class at once may be more than the memory holds.
 */
export async function addFiles({ meta, data }: ToolletMessage, ended: AbortSignal): Promise<void> {
  const fileInfos: unknown = Object(data).fileInfos;
  if (meta.type !== 'file' || !Array.isArray(fileInfos)) return;
  await inTurn(async () => {
    const late = new AbortController();
    // `AbortSignal.timeout` may never come: nothing holds one that was combined with others.
    const timer = setTimeout(() => late.abort(new Error('The pictures take too long')), PATIENCE);
    const signal = AbortSignal.any([ended, late.signal]);
    for (const info of fileInfos.slice(0, ANSWER_PICTURES.most) as FileInfo[]) await addFile(info, signal);
    clearTimeout(timer);
  });
}

async function addFile(info: FileInfo, signal: AbortSignal): Promise<void> {
  const url = info?.downloadInfo?.url;
  if (typeof url !== 'string' || !url) return logger.warn('a file without an address');
  const maxSize = configStore().getItem('my.studentFileLimit') ?? FILE_LIMIT;
  try {
    // Students name these addresses, so they lead to public servers only.
    info.file = (await buffer(await openDownload(url, { signal, isAllowed: isSafeAddress, maxSize }))).toString('base64');
  } catch (error) {
    logger.error("A student's file could not be fetched:", error);
    info.file = '';
  }
}
