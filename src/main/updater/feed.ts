import { createWriteStream } from 'node:fs';
import { mkdir, readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { setTimeout as delay } from 'node:timers/promises';
import { NO_RELEASE, type DownloadProgress, type UpdateInfo } from '@/common/updater';
import { HTTP_ERROR, httpClient, HttpError, openDownload } from '@/framework/main/http';

/** What the feed's folder says about its newest release. */
export interface Release extends UpdateInfo {
  /** Name of the package in the same folder. */
  file: string;
  /** Bytes. */
  size: number;
  /** Of the package, in Base64. */
  sha512: string;
}

const DESCRIPTION = 'latest.json';
const PATIENCE = 15_000;
/** How often a download that breaks off goes on by itself, and the first pause before it does. */
const MAX_TRIES = 4;
const PAUSE = 500;

export async function readRelease(feed: string): Promise<Release> {
  try {
    const { data } = await httpClient.get<Release>(new URL(DESCRIPTION, feed).href, { timeout: PATIENCE });
    if (!isRelease(data)) throw new Error('The server describes its release in a way that is not understood');
    return data;
  } catch (error) {
    if (error instanceof HttpError && error.status === 404) {
      throw Object.assign(new Error('The server describes no release'), { code: NO_RELEASE });
    }
    throw error;
  }
}

function isRelease(data: Partial<Release> | null): boolean {
  const { releaseName, file, size, sha512 } = data ?? {};
  return [releaseName, file, sha512].every((text) => text && typeof text === 'string') && Number.isSafeInteger(size) && size! > 0;
}

/** Fetches the package into the folder and answers with its path. What an earlier try has brought is kept and used. */
export async function fetchPackage(
  feed: string,
  { file, size, sha512 }: Release,
  folder: string,
  { signal, onProgress }: { signal: AbortSignal; onProgress: (progress: DownloadProgress) => void },
): Promise<string> {
  const name = `${Buffer.from(sha512, 'base64').toString('hex').slice(0, 32)}.zip`;
  const path = join(folder, name);
  await mkdir(folder, { recursive: true });
  for (const other of await readdir(folder)) if (other !== name) await rm(join(folder, other), { force: true });

  const present = async () => (await stat(path).catch(() => undefined))?.size ?? 0;
  let transferred = await present();
  const counted = async function* (parts: AsyncIterable<Uint8Array>) {
    let told = -1;
    for await (const part of parts) {
      yield part;
      transferred += part.length;
      const percent = (100 * transferred) / size;
      if (Math.floor(percent) === told) continue;
      told = Math.floor(percent);
      onProgress({ total: size, transferred, percent });
    }
  };
  for (let tries = 1; transferred < size; tries++) {
    try {
      const content = await openDownload(new URL(encodeURIComponent(file), feed).href, { signal, maxSize: size, from: transferred });
      await pipeline(content, counted, createWriteStream(path, { flags: 'a' }), { signal });
      if (transferred < size) {
        // That was all of something else, such as the page on which a hotel's guests sign in.
        await rm(path, { force: true });
        throw new Error(`The server has ended the package after ${transferred} of ${size} bytes`);
      }
    } catch (error) {
      const isRefused = error instanceof HttpError && [HTTP_ERROR.STATUS, HTTP_ERROR.TOO_LARGE].includes(error.code as 'EBADSTATUS');
      if (signal.aborted || isRefused || tries === MAX_TRIES) throw error;
      await delay(PAUSE * tries, undefined, { signal });
    }
    transferred = await present();
  }
  return path;
}
