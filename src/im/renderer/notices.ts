import { i18n } from '@/langs';
import { isMergeSendMsg } from '../common/mergedRecord';
import { MSG_CONTENT_TYPE } from '../common/messageValues';
import type { Arrival } from './receiving/arrival';
import type { ImsnsStore } from './store';

/** What the tray tells about a chat; a click on it opens the path. */
export interface ChatNotice {
  icon: string;
  title: string;
  content: string;
  path: string;
}

/** The notice about what has come: one for the newest message, unless the person sees it anyway. */
export function noticeOf(arrivals: readonly Arrival[], store: ImsnsStore, isInFront: boolean): ChatNotice | undefined {
  const newest = arrivals.findLast(
    ({ conversationId, isOwn }) => !isOwn && !(isInFront && conversationId === store.currentChatId),
  );
  const conversation = newest && store.conversationOf(newest.conversationId);
  if (!conversation) return undefined;
  return {
    icon: conversation.image_url ?? '',
    title: conversation.userName || i18n.t('IM_MODULE.OV_No_NickName'),
    content: previewOf(newest.row.msgContentType, newest.row.msgContent),
    path: `/im/messagelist/ChatView/${newest.isGroup ? 'groupchat' : 'chat'}/${newest.conversationId}`,
  };
}

function previewOf(type: number, text: string): string {
  if (isMergeSendMsg(text)) return `[${i18n.t('IM_MODULE.OV_Message_ChatRecords')}]`;
  switch (type) {
    case MSG_CONTENT_TYPE.CIPHER_TEXT:
      return i18n.t('IM_MODULE.OV_Message_AwaitingMessage');
    case MSG_CONTENT_TYPE.RECEIVED_IMAGE:
      return `[${i18n.t('IM_MODULE.OV_Message_Image')}]`;
    case MSG_CONTENT_TYPE.FILE:
      return `[${i18n.t('IM_MODULE.OV_File_File')}]`;
    case MSG_CONTENT_TYPE.TEXT:
    case MSG_CONTENT_TYPE.NOTIFICATION:
      return text;
    default:
      return i18n.t('IM_MODULE.OV_Message_NotSupported');
  }
}
