import { plainEmotions } from '@/common/emotion';
import { i18n } from '@/langs';
import { previewOf } from './messages/kinds';
import type { Arrival } from './receiving/arrival';
import type { ImsnsStore } from './store';

/** What the tray tells about a chat; a click on it opens the path. */
export interface ChatNotice {
  icon: string;
  title: string;
  content: string;
  path: string;
}

/**
 * The notice about what has come: one for the newest message, unless the person sees it anyway. What happens to others in
 * a group is worth one only while the window is hidden.
 */
export function noticeOf(arrivals: readonly Arrival[], store: ImsnsStore, isShown: boolean, isInFront: boolean): ChatNotice | undefined {
  const newest = arrivals.findLast(
    ({ conversationId, isOwn, isAboutOthers }) =>
      !isOwn && !(isAboutOthers ? isShown : isInFront && conversationId === store.currentChatId),
  );
  const conversation = newest && store.conversationOf(newest.conversationId);
  if (!conversation) return undefined;
  return {
    icon: conversation.image_url ?? '',
    title: conversation.userName || i18n.t('IM_MODULE.OV_No_NickName'),
    content: plainEmotions(
      previewOf({ ...conversation, msgTypeValue: newest.row.msgContentType, lastMessage: newest.row.msgContent }) ??
        i18n.t('IM_MODULE.OV_Message_NotSupported'),
    ),
    path: `/im/messagelist/ChatView/${newest.isGroup ? 'groupchat' : 'chat'}/${newest.conversationId}`,
  };
}
