import { createWriteStream } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { openPromise } from 'yauzl';

export interface UnpackOptions {
  signal?: AbortSignal;
  /** Files and folders; an archive with more of them ends in a `RangeError`. */
  maxEntries?: number;
  /** Bytes of all files together: a small archive can fill the disk. */
  maxSize?: number;
}

/** Unpacks a zip archive into a folder, and nothing beside it. */
export async function unpack(
  zip: string,
  folder: string,
  { signal, maxEntries = Infinity, maxSize = Infinity }: UnpackOptions = {},
): Promise<void> {
  /** Files and folders, those too that are only named in a file's path. */
  const entries = new Set<string>();
  let size = 0;
  const archive = await openPromise(zip);
  // Names that lead outside the folder end this loop with an error.
  for await (const entry of archive.eachEntry()) {
    const parts = entry.fileName.split('/').filter((part) => part && part !== '.');
    parts.forEach((_part, index) => entries.add(parts.slice(0, index + 1).join('/')));
    if (entries.size > maxEntries) throw new RangeError('The archive holds too many files');
    // A file that is larger than it says ends with an error.
    size += entry.uncompressedSize;
    if (size > maxSize) throw new Error('The files of the archive are too large');
    const path = join(folder, ...parts);
    const isFolder = entry.fileName.endsWith('/');
    await mkdir(isFolder ? path : dirname(path), { recursive: true });
    if (!isFolder) await pipeline(await archive.openReadStreamPromise(entry), createWriteStream(path), { signal });
  }
}
