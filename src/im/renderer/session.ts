import type { Remote } from '@/framework/common/service';
import type { ChatType } from '@/platform/im/common/types';
import type { MessageDatabase } from '../common/database';
import type { MessagingFiles } from '../common/files';
import type { Transfers } from '../common/transfers';
import type { IMSDK } from './connection/IMSDK';
import type { SocialNetwork } from './people';

/** A single chat, by the peer's id, or a group's. */
export interface Chat {
  readonly chatType: ChatType;
  readonly id: string;
}

/** What messaging works with from one signing in to the sign-out. */
export interface Session {
  readonly userId: string;
  /** Its calls fail with `SignedOut` once the session is over, so that what follows them never runs for somebody else. */
  readonly database: MessageDatabase;
  readonly im: IMSDK;
  readonly social: SocialNetwork;
  readonly over: AbortSignal;
  readonly files: Remote<MessagingFiles>;
  /** The way of files to and from the media transfer server. */
  readonly transfers: Remote<Transfers>;
  /** The access code to files; empty where there is none to be had. */
  getMCode(): Promise<string>;
}
