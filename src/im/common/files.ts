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

/** The files of messaging. Nothing outside its folders can be reached, whatever a name or path says. */
export interface MessagingFiles {
  createFolders(): Promise<void>;
  /** Keeps the bytes (Base64) under the name, or a numbered one where it is taken; completes with the file's path. */
  save(folder: MessagingFolder, name: string, bytes: string): Promise<string>;
  /** The bytes as Base64; nothing where there is no such file. */
  read(path: string): Promise<string | null>;
  remove(path: string): Promise<void>;
}

export const MESSAGING_FILES = serviceKey<MessagingFiles>('messaging-files', MAIN_WINDOW);
