import { serviceKey } from '@/framework/common/service';
import { MAIN_WINDOW } from '@/framework/common/windows';

/** Folders of received and sent files, below the user-data folder. */
export const MESSAGING_FOLDERS = {
  FILES: 'ReceiveFile',
  /** As chats show them. */
  PICTURES: 'ReceiveImage',
  ORIGINAL_PICTURES: 'ReceiveImage/OriginalImgfiles',
} as const;

export type MessagingFolder = (typeof MESSAGING_FOLDERS)[keyof typeof MESSAGING_FOLDERS];

/**
 * The files of messaging. Nothing outside its folders can be reached but what the person has picked or saved, whatever a
 * name or path says.
 */
export interface MessagingFiles {
  createFolders(): Promise<void>;
  /** Keeps the bytes (Base64) under the name, or a numbered one where it is taken; completes with the file's path. */
  save(folder: MessagingFolder, name: string, bytes: string): Promise<string>;
  /** The bytes as Base64; nothing where there is no such file. */
  read(path: string): Promise<string | null>;
  remove(path: string): Promise<void>;

  /**
   * The paths of files that the person has picked, which the page shows under this name (`showFiles`). From now on they
   * can be sent, also after a restart. One that is empty belongs to no file on the disk.
   */
  pick(shown: string): Promise<string[]>;
  /** Where the person wants a file saved; empty when they cancel. */
  askForPlace(name: string): Promise<string>;
  isThere(path: string): Promise<boolean>;
  /** Opens a file with its program; false where it is gone. */
  open(path: string): Promise<boolean>;
  /** Shows a file in its folder, or the folder of received files where it is gone. */
  showInFolder(path: string): Promise<void>;
}

export const MESSAGING_FILES = serviceKey<MessagingFiles>('messaging-files', MAIN_WINDOW);
