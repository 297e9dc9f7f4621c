import { i18n } from '@/langs';
import { MSG_CONTENT_TYPE } from '../../common/messageValues';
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
  /** Sends a copy to one chat, with the note below it. Whether both were sent; nothing where there is nothing left to send. */
  async function copyTo(chat: Chat, message: ChatMessage, note: string): Promise<boolean | undefined> {
    const group = social.groupList.value.find(({ grpID }) => grpID === chat.id);
    if (group && !list.conversationOf(chat.id)) list.updateConversations([newGroupConversation(group)]);
    const copy = kindOf(message).forward?.(message, chat, { ...sends, ...files });
    const sendNote = async (before?: Promise<unknown>) => !note || sends.isSent(await sends.sendText(chat, note, [], before));
    // Below a text it follows at once. A file takes its time, and goes first.
    const isNoted = message.msg_content_type === MSG_CONTENT_TYPE.TEXT ? sendNote() : undefined;
    const id = await copy;
    if (!id) return undefined;
    const isSent = sends.isSent(id);
    return (await Promise.all([isSent, isNoted ?? sendNote(isSent)])).every(Boolean);
  }

  return {
    /** Sends a copy to all chats at once, whatever becomes of it in the others, and tells in the end whether all have got it. */
    async forward(message: ChatMessage, chats: readonly Chat[], note: string): Promise<void> {
      const outcomes = await Promise.all(chats.map((chat) => copyTo(chat, message, note.trim())));
      if (outcomes.includes(undefined)) return mesBox(i18n.t('IM_MODULE.OV_File_Not_Exist'));
      mesBox(i18n.t(outcomes.includes(false) ? 'IM_MODULE.OV_Message_Forward_Fail' : 'IM_MODULE.OV_Message_Forward_Success'));
    },
  };
}
