import type { SendableMessage } from '@/platform/im/renderer';
import type { ChatType } from '@/platform/im/common/types';
import type { MessageDatabase } from '../common/database';
import type { SocialPort } from './ports';

/** A single chat, by the peer's id, or a group's. */
export interface Chat {
  readonly chatType: ChatType;
  readonly id: string;
}

/** The way out, as `IMSDK` gives it. */
export interface ImPort {
  readonly imIsLogined: boolean;
  sendMsg(message: SendableMessage): Promise<void>;
  retractMsg(chat: Chat, messageId: string, seq: string | null): Promise<void>;
  /** Whether the conversation is encrypted; nothing where that can't be found out. */
  initConversation(chat: Chat, country: string): Promise<boolean | undefined>;
}

/** What messaging works with from one signing in to the sign-out. */
export interface Session {
  readonly userId: string;
  /** Its calls fail with `SignedOut` once the session is over, so that what follows them never runs for somebody else. */
  readonly database: MessageDatabase;
  readonly im: ImPort;
  readonly social: Pick<SocialPort, 'headInfo' | 'groupService' | 'contacts' | 'groups' | 'changedGroups' | 'groupNotifyText' | 'groupHelper'>;
  readonly over: AbortSignal;
  /** Deletes a received file; nothing for a path outside the folder of received files. */
  removeReceivedFile(path: string): Promise<void>;
}
