import { constants } from 'node:fs';
import { copyFile, type FileHandle, open, readdir, rename, rm } from 'node:fs/promises';
import { join, parse } from 'node:path';

/** Bytes of a name; elsewhere they may be longer than here. */
const LONGEST = 240;

/** Creates a file under the name, or a numbered one where it is taken: `a.png`, else `a(1).png`, `a(2).png` … */
export async function createFile(folder: string, name: string): Promise<{ path: string; handle: FileHandle }> {
  const { name: whole, ext } = parse(name);
  const base = shortened(whole, LONGEST - Buffer.byteLength(ext));
  /** Read once the name is taken: after years many numbers are, too. */
  let taken: Set<string> | undefined;
  for (let number = 0; ; number++) {
    const free = number ? `${base}(${number})${ext}` : base + ext;
    if (taken?.has(free)) continue;
    const path = join(folder, free);
    try {
      return { path, handle: await open(path, constants.O_CREAT | constants.O_EXCL | constants.O_WRONLY) };
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
      taken ??= new Set(await readdir(folder));
    }
  }
}

function shortened(text: string, length: number): string {
  const characters = [...text];
  while (Buffer.byteLength(characters.join('')) > length) characters.pop();
  return characters.join('');
}

/** Gives a file from elsewhere such a name in the folder. Completes with its path. */
export async function moveInto(folder: string, name: string, from: string): Promise<string> {
  const { path, handle } = await createFile(folder, name);
  await handle.close();
  try {
    await moveOver(path, from);
  } catch (error) {
    await rm(path, { force: true });
    throw error;
  }
  return path;
}

/** Puts a file in another one's place, also on another disk. */
export async function moveOver(path: string, from: string): Promise<void> {
  try {
    await rename(from, path);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EXDEV') throw error;
    await copyFile(from, path);
    await rm(from, { force: true });
  }
}
