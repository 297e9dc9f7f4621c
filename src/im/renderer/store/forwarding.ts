import { i18n } from '@/langs';
import { mesBox } from '../mesBox';
import { kindOf } from '../messages/kinds';
import type { Chat } from '../session';
import type { MtService } from '../transfers/mtService';
import { newGroupConversation, type ConversationList } from './conversations';
import type { ChatMessage } from './messageWindow';
import type { Sending } from './sending';
import type { SocialLists } from './social';

/** Passing messages on to other chats. */
export function forwarding(
  list: ConversationList,
  social: SocialLists,
  sends: Sending,
  files: Pick<MtService, 'forwardFile'>,
) {
  async function isTextSent(chat: Chat, text: string): Promise<boolean> {
    return !text || sends.isSent(await sends.sendText(chat, text));
  }

  return {
    /** Sends a copy to one chat after the other, each with the note below it, and tells in the end whether all have got it. */
    async forward(message: ChatMessage, chats: readonly Chat[], note: string): Promise<void> {
      let isComplete = true;
      for (const chat of chats) {
        const group = social.groupList.value.find(({ grpID }) => grpID === chat.id);
        if (group && !list.conversationOf(chat.id)) list.updateConversations([newGroupConversation(group)]);
        const id = await kindOf(message).forward?.(message, chat, { ...sends, ...files });
        if (!id) return mesBox(i18n.t('IM_MODULE.OV_File_Not_Exist'));
        const isSent = await sends.isSent(id);
        isComplete = (await isTextSent(chat, note.trim())) && isSent && isComplete;
      }
      mesBox(i18n.t(isComplete ? 'IM_MODULE.OV_Message_Forward_Success' : 'IM_MODULE.OV_Message_Forward_Fail'));
    },
  };
}
