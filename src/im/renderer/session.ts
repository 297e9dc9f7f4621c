import type { ChatType } from '@/platform/im/common/types';
import type { MessageDatabase } from '../common/database';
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
  /** Deletes a received file; nothing for a path outside the folder of received files. */
  removeReceivedFile(path: string): Promise<void>;
}
