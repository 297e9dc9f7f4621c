import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { rename } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { brokenName } from '@/platform/files/main/replaceFile';

/** Stands for a user in file names and in the seeds file. */
export function userDigest(userId: string): string {
  return createHash('sha256').update(userId).digest('hex');
}

export function databasePath(folder: string, userId: string): string {
  return join(folder, `Im_${userDigest(userId)}.db`);
}

/** Renames a database that can't be read, with its log, and gives the new name; nothing where there is none. */
export async function putDatabaseAside(path: string): Promise<string | undefined> {
  if (!existsSync(path)) return undefined;
  const aside = brokenName(path);
  // The log first: were it left behind, it would be taken for the new database's.
  for (const part of ['-wal', '-shm', '']) {
    if (existsSync(path + part)) await rename(path + part, aside + part);
  }
  return basename(aside);
}
