import { randomUUID } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { EventEmitter } from '@/framework/common/events';
import { moveInto, moveOver } from '@/platform/files/main/freeFile';
import { decrypted } from '@/platform/im/main/fileCipher';
import type { Download, Transfers } from '../../common/transfers';
import type { FileAccess } from '../fileAccess';
import { MtsClient } from './mtsClient';
import { wholeSize } from './wholeFile';
import { Patience } from './patience';

/** Milliseconds without a byte in either direction. */
const PATIENCE = 30_000;

/** Milliseconds between two notices of how far a file is. Small files would else wait for what is told of them. */
const TELLING = 50;

/** Bytes that may wait for the disk, so that the server needn't. */
const WAITING = 2 ** 20;

export interface TransferParts {
  userData: string;
  access: FileAccess;
  isMediaServer(address: string): boolean;
  patience?: number;
}

export async function openTransfers({ userData, access, isMediaServer, patience = PATIENCE }: TransferParts): Promise<Transfers> {
  const client = new MtsClient(isMediaServer);
  const running = new Map<string, AbortController>();
  const onProgress: Transfers['onProgress'] = new EventEmitter<'event'>();
  /** Files lie here until they are complete. What an earlier run has left is of no use. */
  const unfinished = join(userData, 'transfers');
  await rm(unfinished, { recursive: true, force: true });

  /** Under one name there is one transfer: a new one ends the one before. */
  async function run<T>(
    id: string,
    work: (running: { signal: AbortSignal; tell(loaded: number, total?: number): void }) => Promise<T>,
  ): Promise<T> {
    running.get(id)?.abort();
    const cancel = new AbortController();
    running.set(id, cancel);
    const silence = new Patience(patience, cancel.signal);
    let told = 0;
    let toldAt = 0;
    const tell = (loaded: number, total = 0) => {
      silence.moved();
      const percent = total ? Math.min(100, Math.round((100 * loaded) / total)) : 0;
      const now = performance.now();
      if (percent <= told || (percent < 100 && now - toldAt < TELLING)) return;
      [told, toldAt] = [percent, now];
      onProgress.emit('event', id, percent);
    };
    try {
      return await work({ signal: silence.signal, tell });
    } finally {
      silence.end();
      if (running.get(id) === cancel) running.delete(id);
    }
  }

  async function put(from: string, to: Download['to']): Promise<string> {
    if ('folder' in to) return moveInto(access.folder(to.folder), access.checkName(to.name), from);
    await moveOver(to.place, from);
    return to.place;
  }

  return {
    async upload(upload) {
      await access.readable(upload.path);
      return run(upload.id, (transfer) => client.upload(upload, transfer));
    },

    passOn: (file) => run(file.id, ({ signal }) => client.passOn(file, signal)),

    async download(download) {
      const { id, key, to } = download;
      if ('place' in to) access.takePlace(to.place);
      const file = join(unfinished, randomUUID());
      try {
        return await run(id, async (transfer) => {
          const [{ res, content }] = await Promise.all([client.download(download, transfer), mkdir(unfinished, { recursive: true })]);
          await pipeline(key && res === 0 ? decrypted(content, key) : content, createWriteStream(file, { highWaterMark: WAITING }), { signal: transfer.signal });
          if (res !== 0) return { res, path: '', size: 0 };
          const size = await wholeSize(file, key ? undefined : download.size);
          if (!size) throw new Error('The server sent something else, or not all of it');
          return { res, path: await put(file, to), size };
        });
      } finally {
        await rm(file, { force: true });
      }
    },

    queryFileStatus: (question) => run(question.id, ({ signal }) => client.queryFileStatus(question, signal)),
    cancel: (id) => running.get(id)?.abort(),
    onProgress,
  };
}
