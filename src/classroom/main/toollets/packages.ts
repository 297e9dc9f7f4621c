import { createHash } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { scopedLogger } from '@/framework/main';
import { HTTP_ERROR, type HttpError, openDownload } from '@/framework/main/http';
import { unpack } from '@/platform/files/main/unpack';
import type { ToolletDescriptor } from '../../common/toollets';
import { isPlainName } from '@/common/plainName';

const logger = scopedLogger('classroom-main-toolletsMgr', 'classroom');

const MAX_PACKAGE = 10 * 1024 * 1024;
const MAX_ENTRIES = 20;
const MAX_UNPACKED = 10 * MAX_PACKAGE;
const MAX_FETCHES = 4;

/** Fetches the packages of the tools, checks and unpacks them. */
export class ToolletPackages {
  /** What is done in a tool's folder, one after the other: a tool may be opened again while it is being closed. */
  readonly #underWay = new Map<string, Promise<unknown>>();

  constructor(private readonly folder: string) {}

  /** Answers with the folder that holds the tool's files; fails, with the reason in the log, when it can't be had. */
  async prepare(tool: ToolletDescriptor, signal: AbortSignal): Promise<string> {
    const { name } = tool;
    if (!isPlainName(name)) throw new Error(`This is no name for a tool: ${JSON.stringify(name)}`);
    const before = this.#underWay.get(name);
    const prepared = Promise.resolve(before?.catch(() => {})).then(() => this.#prepare(tool, signal));
    this.#underWay.set(name, prepared);
    return prepared;
  }

  async #prepare(tool: ToolletDescriptor, signal: AbortSignal): Promise<string> {
    const folder = join(this.folder, tool.name);
    const zip = `${folder}.zip`;
    await mkdir(this.folder, { recursive: true });
    try {
      await fetchPackage(tool, zip, signal);
      await rm(folder, { recursive: true, force: true });
      await unpack(zip, folder, { signal, maxEntries: MAX_ENTRIES, maxSize: MAX_UNPACKED }).catch((error: unknown) => {
        const isTooMany = error instanceof RangeError;
        throw new Error(isTooMany ? '[Toollet] Too Many Files' : '[Toollet] Extraction Error', { cause: error });
      });
      return folder;
    } catch (error) {
      await rm(folder, { recursive: true, force: true });
      throw error;
    } finally {
      await rm(zip, { force: true });
    }
  }
}

async function fetchPackage({ downLoadUri, fileSign }: ToolletDescriptor, zip: string, signal: AbortSignal): Promise<void> {
  for (let fetches = 0; fetches < MAX_FETCHES; fetches++) {
    const hash = createHash('sha256');
    try {
      const content = await openDownload(downLoadUri, { signal, maxSize: MAX_PACKAGE });
      const hashed = async function* (parts: AsyncIterable<Uint8Array>) {
        for await (const part of parts) {
          hash.update(part);
          yield part;
        }
      };
      await pipeline(content, hashed, createWriteStream(zip), { signal });
    } catch (error) {
      const isTooLarge = (error as HttpError).code === HTTP_ERROR.TOO_LARGE;
      throw new Error(isTooLarge ? '[Toollet] File is Too Big' : '[Toollet] Download Error', { cause: error });
    }
    if (hash.digest('hex') === fileSign) return;
    logger.error('[Toollet] Hash Not Match');
  }
  throw new Error(`The package was fetched ${MAX_FETCHES} times and never had its digest`);
}
