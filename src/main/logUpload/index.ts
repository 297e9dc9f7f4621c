/*
 * Runs an upload from start to end: token, archive, upload address, transfer, notice of success.
 * Each failure is turned into a result code, so the caller has nothing to catch.
 */
import { join } from 'node:path';
import { scopedLogger } from '@/framework/main';
import { packLogs, removeArchive } from './archive';
import { getLogServerInfo, getUploadInfo, notifyUploadSuccess, uploadFile } from './logService';

const logger = scopedLogger('upload-handler');

const LARGEST = 157_286_400;

/** 0 uploaded, 1 too large, 2 not taken by the server, 3 any other failure. */
export type LogUploadResult =
  | { resultCode: 0; result: [{ url: string; filename: string }] }
  | { resultCode: 1 | 2 | 3; result: false };

const failed = (resultCode: 1 | 2 | 3): LogUploadResult => ({ resultCode, result: false });

/** Sends the logs to the log service, so that a complaint can point to them. Never fails. */
export async function uploadLogs(userData: string): Promise<LogUploadResult> {
  logger.info('The logs are to be uploaded');
  try {
    // Without a key this throws before anything is packed. A reply that lacks the token is noticed
    // only later, by `getUploadInfo`.
    const { accessToken } = await getLogServerInfo();
    const archive = await packLogs(join(userData, 'logs'), userData);
    try {
      // An archive of exactly 157,286,400 bytes still passes.
      if (archive.fileSize > LARGEST) {
        logger.error('The log archive is too large:', archive.fileSize);
        return failed(1);
      }
      const info = await getUploadInfo(archive, accessToken);
      const url = await uploadFile(archive, info);
      if (!url) {
        logger.error('do upload fail');
        return failed(2);
      }
      // Not waited for: the archive has arrived by now, so a failed notice is only logged and the
      // result stays 0. The token is there, as `getUploadInfo` would have thrown without it.
      notifyUploadSuccess(info, accessToken!).catch((error: unknown) => logger.error('notifyUploadSuccess', error));
      return { resultCode: 0, result: [{ url, filename: archive.fileName }] };
    } finally {
      // Runs before each of the returns above takes effect, so the archive is gone by the time the
      // caller has its answer.
      await removeArchive(archive.filePath);
    }
  } catch (error) {
    logger.error('The logs could not be uploaded:', error);
    return failed(3);
  }
}
