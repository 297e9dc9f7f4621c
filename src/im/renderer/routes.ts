/*
 * Turns a conversation's chat type and id into a named vue-router location.
 */
import type { RouteLocationRaw } from 'vue-router';
import { CHAT_TYPE } from '../common/messageValues';
import type { ConversationRecord } from './records';

/** The page of a conversation. */
export function chatRoute({ chatType, userId }: Pick<ConversationRecord, 'chatType' | 'userId'>) {
  // The assistant's page takes no id; other types except single end up as 'groupchat' below.
  if (chatType === CHAT_TYPE.ASSISTANT) return { name: 'imMemberApplication' };
  return {
    name: 'imChatView',
    params: { chatType: chatType === CHAT_TYPE.SINGLE ? 'chat' : 'groupchat', id: userId },
  } satisfies RouteLocationRaw;
}
