import { mkdir, readFile, rm, stat } from 'node:fs/promises';
import { createFile } from '@/platform/files/main/freeFile';
import type { AppWindow, Runtime } from '@/platform/runtime/main';
import { MESSAGING_FOLDERS, type MessagingFiles } from '../common/files';
import type { FileAccess } from './fileAccess';

export interface FileParts {
  access: FileAccess;
  desktop: Pick<Runtime, 'openFile' | 'showInFolder'>;
  /** The window whose page uses the files. */
  window(): Pick<AppWindow, 'findPicked' | 'askForPlace'>;
}

export function messagingFiles({ access, desktop, window }: FileParts): MessagingFiles {
  const isThere = async (path: string) => {
    const file = await access.readable(path).then(stat).catch(() => undefined);
    return file?.isFile() ?? false;
  };

  return {
    async createFolders() {
      for (const folder of Object.values(MESSAGING_FOLDERS)) await mkdir(access.folder(folder), { recursive: true });
    },

    async save(folder, name, bytes) {
      const file = await createFile(access.folder(folder), access.checkName(name));
      try {
        await file.handle.writeFile(bytes, 'base64');
      } finally {
        await file.handle.close();
      }
      return file.path;
    },

    async read(path) {
      try {
        return await readFile(await access.own(path), 'base64');
      } catch (error) {
        if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
        throw error;
      }
    },

    async remove(path) {
      await rm(await access.own(path), { force: true });
    },

    async pick(shown) {
      const paths = await window().findPicked(shown);
      await access.pick(paths);
      return paths;
    },

    async askForPlace(name) {
      const path = await window().askForPlace(name);
      if (path) await access.offerPlace(path);
      return path ?? '';
    },

    isThere,

    async open(path) {
      if (!(await isThere(path))) return false;
      await desktop.openFile(path);
      return true;
    },

    async showInFolder(path) {
      await desktop.showInFolder((await isThere(path)) ? path : access.folder(MESSAGING_FOLDERS.FILES));
    },
  };
}
