import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { CrashDumpInfo } from '@/common/crash';
import { scopedLogger } from '@/framework/main';

const logger = scopedLogger('crash/dumps');

/** Larger ones are not sent. */
const MAX_SIZE = 2 * 1024 * 1024;

/** The newest file in the folder that is not older than `since`, in milliseconds since 1970. */
export async function findDump(folder: string, since: number): Promise<CrashDumpInfo | undefined> {
  const names = await readdir(folder).catch((error: unknown) => {
    logger.error('获取文件失败', error);
    return [];
  });
  let newest: CrashDumpInfo | undefined;
  // The browser keeps its own notes beside each dump.
  for (const name of names.filter((each) => !each.endsWith('.meta'))) {
    const path = join(folder, name);
    try {
      const file = await stat(path);
      if (!file.isFile() || file.ctimeMs < since || (newest && file.ctimeMs <= newest.ctime)) continue;
      newest = { path, ctime: file.ctimeMs, name, size: file.size };
    } catch (error) {
      logger.error('获取文件stats失败', error);
    }
  }
  return newest;
}

/** What the crash page is told of a dump; an empty path where there is none to send. */
export function offered(dump: CrashDumpInfo | undefined): Partial<CrashDumpInfo> & Pick<CrashDumpInfo, 'path'> {
  if (!dump?.size) return { path: '' };
  return { ...dump, path: dump.name.endsWith('.dmp') && dump.size <= MAX_SIZE ? dump.path : '' };
}
