import { WINDOW_KIND } from '@/framework/common/windows';
import { channel } from '@/platform/runtime/common/channel';

/** What a crashed page has left. */
export interface CrashDumpInfo {
  /** Empty when it is not to be sent. */
  path: string;
  /** Status-change time, in milliseconds since 1970. */
  ctime: number;
  name: string;
  /** Bytes. */
  size: number;
}

/** Texts of the crash page, in the person's language. */
export interface CrashPageTexts {
  title: string;
  message: string;
  reload: string;
  close: string;
  messagepro: string;
  commit: string;
  uncommit: string;
  sendfile: string;
  maxObj: Partial<CrashDumpInfo> & Pick<CrashDumpInfo, 'path'>;
  /** Written from right to left. */
  mirLanguage: boolean;
  locale: string;
}

/** The dump to send first, or an empty text. */
type Choice = [choice: { getFile: string }];

const FROM = [WINDOW_KIND.CRASH];

export const CRASH_PAGE = {
  TEXTS: channel<[], CrashPageTexts>('crash-texts', FROM),
  RESTART: channel<Choice>('crash-restart', FROM),
  CLOSE: channel<Choice>('crash-close', FROM),
} as const;
