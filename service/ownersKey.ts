import { join } from 'node:path';
import { replaceFile } from '@/platform/files/main/replaceFile';
import type { SharedRecord } from './record';

/** A secret that lies in the service's folder, too, which only its owner can read. Without a folder nobody gets to know it. */
export async function ownersKey(file: string, record: SharedRecord, folder?: string): Promise<string> {
  const key = record.secret(file);
  if (folder) await replaceFile(join(folder, file), key, 0o600);
  return key;
}
