import type { ReceivedMessage } from '@/platform/im/common/types';
import { isMergeSendMsg } from '../../common/mergedRecord';
import { MSG_CONTENT_TYPE } from '../../common/messageValues';
import type { ChatMessage } from '../store/messageWindow';
import { meetingCard, otherCard } from './card';
import { file } from './file';
import type { Content, Last, MessageKind } from './kind';
import { notice } from './notice';
import { picture } from './picture';
import { record } from './record';
import { cipherText, text } from './text';

const unsupported: MessageKind = { preview: () => undefined, menu: ['recall', 'delete'] };

/** By `msg_content_type`. A received message belongs to the first that reads it, in the order of these numbers. */
const KINDS: Record<number, MessageKind> = {
  [MSG_CONTENT_TYPE.TEXT]: text,
  [MSG_CONTENT_TYPE.IMAGE]: picture,
  [MSG_CONTENT_TYPE.FILE]: file,
  [MSG_CONTENT_TYPE.NOTIFICATION]: notice,
  [MSG_CONTENT_TYPE.CIPHER_TEXT]: cipherText,
  [MSG_CONTENT_TYPE.RECEIVED_IMAGE]: picture,
  [MSG_CONTENT_TYPE.MEETING_CARD]: meetingCard,
  [MSG_CONTENT_TYPE.OTHER_CARD]: otherCard,
  [MSG_CONTENT_TYPE.UNSUPPORTED]: unsupported,
} satisfies Record<(typeof MSG_CONTENT_TYPE)[keyof typeof MSG_CONTENT_TYPE], MessageKind>;

/** Records are stored as texts or files and known by their content. */
export const kindOf = ({ msg_content, msg_content_type }: Pick<ChatMessage, 'msg_content' | 'msg_content_type'>): MessageKind =>
  isMergeSendMsg(msg_content) ? record : (KINDS[msg_content_type ?? MSG_CONTENT_TYPE.UNSUPPORTED] ?? unsupported);

/** `sender`: the sender's name, as far as it is at hand. */
export function readContent(message: ReceivedMessage, isOwn: boolean, sender: string): Content {
  for (const { read } of [record, ...Object.values(KINDS)]) {
    const content = read?.(message, isOwn, sender);
    if (content) return content;
  }
  return { msgContentType: MSG_CONTENT_TYPE.UNSUPPORTED };
}

/** What a conversation's last message says, in one line. Nothing for one that this client can't show. */
export function previewOf(last: Last): string | undefined {
  const { lastMessage = '', msgTypeValue = MSG_CONTENT_TYPE.TEXT } = last;
  return kindOf({ msg_content: lastMessage, msg_content_type: msgTypeValue }).preview(last);
}
