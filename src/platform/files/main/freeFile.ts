import { constants } from 'node:fs';
import { copyFile, type FileHandle, open, rename, rm } from 'node:fs/promises';
import { join, parse } from 'node:path';

/** Creates a file under the name, or a numbered one where it is taken: `a.png`, else `a(1).png`, `a(2).png` … */
export async function createFile(folder: string, name: string): Promise<{ path: string; handle: FileHandle }> {
  const { name: base, ext } = parse(name);
  for (let number = 0; ; number++) {
    const path = join(folder, number ? `${base}(${number})${ext}` : name);
    try {
      return { path, handle: await open(path, constants.O_CREAT | constants.O_EXCL | constants.O_WRONLY) };
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
  }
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
