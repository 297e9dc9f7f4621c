import type { ReceivedMessage } from '@/platform/im/common/types';
import type { MessageInsert } from '../../common/database';
import { CHAT_TYPE, MSG_STATUS, SEND_MSG_STATUS } from '../../common/messageValues';
import { readContent } from '../messages/kinds';

/** A received message as it is stored, and what decides how it is shown. */
export interface Arrival {
  /** The peer's or the group's id. */
  conversationId: string;
  isGroup: boolean;
  /** The user wrote it on another device. */
  isOwn: boolean;
  /** Says what happened to a group, and counts as nobody's message. */
  isNotice: boolean;
  /** A notice that concerns others in the group. */
  isAboutOthers?: boolean;
  /** The user is mentioned in it. */
  isMentioning: boolean;
  row: MessageInsert & { msgId: string; msgContent: string; msgContentType: number; msgDate: number; seq: string };
}

/** `text`: what a notice says. */
export function readArrival(message: ReceivedMessage, ownId: string, nameOf: (userId: string) => string, text = ''): Arrival {
  const { chatType, msgType, sender, receiver } = message;
  const isGroup = chatType !== 'chat';
  const [first = '', member] = sender.split('/');
  const senderId = msgType === 'notify-groupinfo' ? message.operatorId : (member ?? first);
  const isOwn = senderId === ownId;
  const conversationId = isGroup || isOwn ? receiver : senderId;
  return {
    conversationId,
    isGroup,
    isOwn,
    isNotice: chatType === 'normal',
    isMentioning: !isOwn && msgType === 'text' && message.refer.split('|').includes(ownId),
    row: {
      senderId,
      userId: conversationId,
      msgId: message.msgId,
      chatType: isGroup ? CHAT_TYPE.GROUP : CHAT_TYPE.SINGLE,
      msgDate: Number.parseInt(message.ts, 10),
      msgStatus: MSG_STATUS.MESSAGE,
      sendMsgStatus: SEND_MSG_STATUS.SEND_SUCCESS,
      msgSenderName: nameOf(senderId),
      msgReceicerId: receiver,
      seq: String(message.seq),
      msgContent: text,
      ...readContent(message, isOwn, nameOf(senderId)),
    },
  };
}
