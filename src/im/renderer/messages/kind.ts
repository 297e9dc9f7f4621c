import type { ReceivedMessage } from '@/platform/im/common/types';
import type { MessageInsert } from '../../common/database';
import type { ConversationRecord } from '../records';
import type { Chat, Session } from '../session';
import type { ChatMessage } from '../store/messageWindow';
import type { Sending } from '../store/sending';
import type { MtService } from '../transfers/mtService';

/** What a received message brings beside who sent it, when and where. */
export type Content = Omit<Partial<MessageInsert>, 'userId' | 'msgId' | 'msgContent' | 'msgContentType' | 'msgDate' | 'seq'> & {
  msgContentType: number;
  msgContent?: string;
};

/** A conversation with its last message. */
export type Last = Pick<ConversationRecord, 'chatType' | 'userName' | 'lastMessage' | 'msgTypeValue' | 'sendMsgStatus'>;

export type StoredMessage = Pick<
  ChatMessage,
  | 'msg_id'
  | 'user_id'
  | 'sender_id'
  | 'msg_content'
  | 'msg_content_type'
  | 'mts_download_status'
  | 'media_url'
  | 'media_thumbnail'
>;

export type MenuItem = 'copy' | 'forward' | 'recall' | 'delete';

/** All that one kind of message does in its own way, but for how it is drawn (`views.ts`). */
export interface MessageKind {
  /** How it is stored when it is received; nothing for a message of another kind. */
  read?(message: ReceivedMessage, isOwn: boolean, sender: string): Content | undefined;
  /** Fetches what it only names, once it is stored. */
  fetch?(message: ChatMessage, files: Pick<MtService, 'fetchPicture' | 'fetchRecord'>): void;
  /** What the list of conversations says of it, in one line; nothing for what this client can't show. */
  preview(last: Last): string | undefined;
  /** What its bubble says, where that is a text. */
  says?(message: ChatMessage, isOwn: boolean, sender: string): string | undefined;
  /** What its menu offers; nothing can be recalled but by who sent it, and not for long. */
  menu: readonly MenuItem[];
  /** Sends a copy to another chat: the new message's id, or nothing where there is nothing left to send. */
  forward?(message: ChatMessage, chat: Chat, means: Pick<Sending, 'sendText'> & Pick<MtService, 'forwardFile'>): Promise<string | undefined>;
  /** Sends one that has failed again. */
  sendAgain?(message: ChatMessage, means: Pick<Sending, 'resendText'> & Pick<MtService, 'sendFileAgain'>): Promise<void>;
  /** What happens to its content when it is taken back; `isHere`: by the user, on this device. */
  takeBack?(message: StoredMessage, means: Pick<Session, 'database'> & Pick<MtService, 'dropFile' | 'dropRecord'>, isHere: boolean): Promise<unknown>;
}
