/*
 * Packs the logs into a zip file, computes a file's digest and deletes the archive again. Packing
 * is streamed: what yazl puts out flows to the disk through `written`, and an error in yazl or in
 * a log being read destroys that output, so that `written` rejects. All failures therefore end in
 * one `catch`, which removes the unfinished archive.
 */
import { createHash } from 'node:crypto';
import { createReadStream, createWriteStream } from 'node:fs';
import { open, readdir, rm, stat } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';
import type { PassThrough } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { ZipFile } from 'yazl';
import { scopedLogger } from '@/framework/main';

const logger = scopedLogger('upload-handler');

export interface LogArchive {
  filePath: string;
  /** Bytes. */
  fileSize: number;
  fileName: string;
}

/** Packs everything in the logs folder into an archive in `target`. */
export async function packLogs(logs: string, target: string): Promise<LogArchive> {
  const fileName = await newName(target);
  const filePath = join(target, fileName);
  const zip = new ZipFile();
  const output = zip.outputStream as PassThrough;
  const written = pipeline(output, createWriteStream(filePath));
  try {
    zip.on('error', (error) => output.destroy(error));
    for (const entry of await readdir(logs, { recursive: true, withFileTypes: true })) {
      const path = join(entry.parentPath, entry.name);
      // Names in a zip file use forward slashes: on Windows `older\first.log` becomes
      // `older/first.log`.
      const name = relative(logs, path).replaceAll(sep, '/');
      // Folders get an entry of their own so that empty ones are kept. The next line then passes
      // over them, and over links and other things that aren't plain files.
      if (entry.isDirectory()) zip.addEmptyDirectory(name);
      if (!entry.isFile()) continue;
      // Of no size that is known before: the logs go on growing.
      zip.addReadStreamLazy(name, { compressionLevel: 9 }, (ready) => {
        // Opened only when its turn comes, so many logs don't hold many file handles at once. A
        // log deleted since the listing makes the whole archive fail.
        const content = createReadStream(path);
        content.on('error', (error) => output.destroy(error));
        ready(null, content);
      });
    }
    zip.end();
    // The size is right only after the last byte is written, so `stat` has to come after this.
    await written;
    return { filePath, fileName, fileSize: (await stat(filePath)).size };
  } catch (error) {
    output.destroy();
    // Waits until the pipeline has let go of the file before deleting it. Its own rejection is
    // dropped, because `error` is what the caller gets.
    await written.catch(() => undefined);
    await removeArchive(filePath);
    throw error;
  }
}

/** Two requests in the same millisecond get archives of their own. */
async function newName(folder: string): Promise<string> {
  for (let time = Date.now(); ; time++) {
    const name = `logs-${time}.zip`;
    try {
      // `wx` creates the file or fails if it exists, so finding a free name and reserving it are
      // one step. If `logs-1000.zip` is taken, `logs-1001.zip` is tried; any error other than
      // `EEXIST` ends the search.
      await (await open(join(folder, name), 'wx')).close();
      return name;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
  }
}

/** SHA-256 in small hexadecimal letters. */
export async function digestOf(path: string): Promise<string> {
  const hash = createHash('sha256');
  await pipeline(createReadStream(path), hash);
  return hash.digest('hex');
}

/**
 * Logs a failure instead of throwing, so that a caller's own result or error isn't replaced. With
 * `force`, a file that is already gone counts as deleted.
 */
export async function removeArchive(path: string): Promise<void> {
  try {
    await rm(path, { force: true, recursive: true, maxRetries: 2 });
    logger.info('delete the zip of log succeed');
  } catch (error) {
    logger.error('delete the zip of log failed', error);
  }
}
