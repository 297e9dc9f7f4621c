import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { mkdir, readdir, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { unpack } from '@/platform/files/main/unpack';

/** Folders of the program's own, for what is about to come and what has just gone. */
const NEW = '.update';
const OLD = '.replaced';

export interface UpdatePackage {
  /** A zip archive whose folders take the place of the program's folders with the same names. */
  file: string;
  /** Of the archive, in Base64. */
  sha512: string;
}

/** Checks the package and unpacks it beside the running program, which stays as it is until `swapIn`. */
export async function prepareUpdate(program: string, { file, sha512 }: UpdatePackage): Promise<void> {
  const hash = createHash('sha512');
  await pipeline(createReadStream(file), hash);
  const digest = hash.digest('base64');
  if (digest !== sha512) throw new Error(`sha512 checksum mismatch, expected ${sha512}, got ${digest}`);
  const folder = join(program, NEW);
  await rm(folder, { recursive: true, force: true });
  await mkdir(folder);
  try {
    await unpack(file, folder);
  } catch (error) {
    await rm(folder, { recursive: true, force: true });
    throw error;
  }
}

/**
 * Puts the prepared update in the program's place: all of it or, when that fails, nothing. Should the way back fail too,
 * the folders that had to go are kept: they are the only ones.
 */
export async function swapIn(program: string): Promise<void> {
  const [coming, going] = [join(program, NEW), join(program, OLD)];
  const clear = () => Promise.all([coming, going].map((folder) => rm(folder, { recursive: true, force: true })));
  await rm(going, { recursive: true, force: true });
  await mkdir(going);
  const undo: (() => Promise<void>)[] = [];
  const move = async (from: string, to: string) => {
    await rename(from, to);
    undo.unshift(() => rename(to, from));
  };
  const present = await readdir(program);
  try {
    for (const name of await readdir(coming)) {
      if (present.includes(name)) await move(join(program, name), join(going, name));
      await move(join(coming, name), join(program, name));
    }
  } catch (error) {
    for (const back of undo) await back();
    await clear();
    throw error;
  }
  await clear();
}
