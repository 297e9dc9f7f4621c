import type { ServiceEvent } from '@/framework/common/events';
import { serviceKey } from '@/framework/common/service';
import { MAIN_WINDOW } from '@/framework/common/windows';
import type { FileKey } from '@/platform/im/common/fileFormat';
import type { ChatType } from '@/platform/im/common/types';
import type { MessagingFolder } from './files';

/** `res` of the media transfer server's answers, and `x-him-errno` of a download. */
export const MTS_CODE = {
  OK: 0,
  REVIEW_PENDING: 116,
  REVIEW_REFUSED: 117,
  NOT_THERE: 201,
  EXPIRED: 202,
  INVALID_FILE: 301,
  WRONG_PARAMETER: 402,
  NOT_SIGNED_IN: 1003,
} as const;
/** Why a file doesn't go or come. */
export type MtsRefusal = Exclude<(typeof MTS_CODE)[keyof typeof MTS_CODE], typeof MTS_CODE.OK | typeof MTS_CODE.REVIEW_PENDING>;

interface Transfer {
  /** Names it in `cancel` and `onProgress`: the message's id. */
  id: string;
  /** The access code to files. */
  mcode: string;
}

export interface Upload extends Transfer {
  /** In one of messaging's folders, or picked by the person. */
  path: string;
  mimeType: string;
  chat: { chatType: ChatType; id: string };
  isEncrypted: boolean;
}

/** `res` is the server's code; of the others none is empty when that is 0, but for the key of a plain file. */
export interface UploadAnswer extends FileKey {
  res: number;
  url: string;
  forwardUrl: string;
  mid: string;
  cryptoVersion: string;
}

export interface PassOn extends Transfer {
  /** Where the server keeps the file. */
  url: string;
  /** The group from whose chat it comes; empty for a single chat. */
  fromGroupId: string;
  chat: Upload['chat'];
}

export interface Download extends Transfer {
  /** As the message names it. Nothing is fetched but from media transfer servers. */
  address: string;
  /** Empty in a single chat. */
  groupId: string;
  senderId: string;
  /** Bytes, as the message of a file says; nothing where it doesn't. */
  size?: number;
  /** Only of a picture: "ps" for how chats show it, empty for all its detail. */
  op?: 'ps' | '';
  /** Of an encrypted file. */
  key?: FileKey;
  /** Gets a free name in the folder, or takes the place that the person has chosen for it. */
  to: { folder: MessagingFolder; name: string } | { place: string };
}

export interface DownloadAnswer {
  res: number;
  /** Empty unless the file is there. */
  path: string;
  size: number;
}

/**
 * Files on their way to and from the media transfer server, as streams. A call fails when the connection breaks or falls
 * silent, the server doesn't answer as one of ours, what comes isn't the whole file, the disk is full, or the transfer is
 * cancelled; nothing of the file is left then.
 */
export interface Transfers {
  upload(upload: Upload): Promise<UploadAnswer>;
  /** Lets others have a file that is on the server already. */
  passOn(file: PassOn): Promise<Omit<UploadAnswer, keyof FileKey | 'cryptoVersion'>>;
  download(download: Download): Promise<DownloadAnswer>;
  /** How far the review of an uploaded picture is: the server's code. */
  queryFileStatus(question: Transfer & { mid: string }): Promise<number>;
  cancel(id: string): void;
  readonly onProgress: ServiceEvent<[id: string, percent: number]>;
}

export const TRANSFERS = serviceKey<Transfers>('media-transfers', MAIN_WINDOW);
