import { constants } from 'node:fs';
import { mkdir, open, readFile, realpath, rm } from 'node:fs/promises';
import { dirname, join, parse } from 'node:path';
import { checkFileName, isRefusedName } from '../common/fileNames';
import { MESSAGING_FOLDERS, type MessagingFiles, type MessagingFolder } from '../common/files';

const FOLDERS: readonly string[] = Object.values(MESSAGING_FOLDERS);

export function messagingFiles(userData: string): MessagingFiles {
  /** Fails for everything that isn't directly in one of the folders, also where a link leads out of it. */
  async function allowed(path: string): Promise<string> {
    const folder = await realpath(dirname(path));
    const folders = await Promise.all(FOLDERS.map((each) => realpath(join(userData, each)).catch(() => undefined)));
    if (!folders.includes(folder)) throw new Error('The file is in none of the messaging folders');
    return join(folder, parse(path).base);
  }

  return {
    async createFolders() {
      for (const folder of FOLDERS) await mkdir(join(userData, folder), { recursive: true });
    },

    async save(folder: MessagingFolder, name, bytes) {
      if (!FOLDERS.includes(folder)) throw new Error('There is no such folder');
      const checked = checkFileName(name);
      if (isRefusedName(checked)) throw new Error('A file may not have such a name');
      const file = await createFile(join(userData, folder), checked);
      try {
        await file.handle.writeFile(bytes, 'base64');
      } finally {
        await file.handle.close();
      }
      return file.path;
    },

    async read(path) {
      try {
        return await readFile(await allowed(path), 'base64');
      } catch (error) {
        if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
        throw error;
      }
    },

    async remove(path) {
      await rm(await allowed(path), { force: true });
    },
  };
}

/** `a.png`, else `a(1).png`, `a(2).png` … */
async function createFile(folder: string, name: string) {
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
