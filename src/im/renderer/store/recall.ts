import { ref } from 'vue';
import { i18n } from '@/langs';
import { CHAT_TYPE, MSG_CONTENT_TYPE, SEND_MSG_STATUS } from '../../common/messageValues';
import { mesBox } from '../mesBox';
import { kindOf } from '../messages/kinds';
import { isNoNickName } from '../people/names';
import type { Session } from '../session';
import type { MtService } from '../transfers/mtService';
import { conversationRow, type ConversationList } from './conversations';
import type { ChatMessage } from './messageWindow';
import type { OpenChat } from './openChat';
import type { Patience } from './patience';
import type { SocialLists } from './social';

/** A message was taken back by `userId`, who may be the user on another device. */
export interface Retraction {
  msgId: string;
  userId: string;
  /** Where it was taken back. */
  conversationId: string;
  time: number;
}

type Shown = Pick<ChatMessage, 'msg_content' | 'revoke_time'> & { msgId: string };

/** Taking messages back: the user's own, and what others took back. */
export function recalling(
  list: ConversationList,
  chats: OpenChat,
  social: SocialLists,
  files: Pick<MtService, 'dropFile' | 'dropRecord'>,
  waiting: Patience,
  session: () => Session,
) {
  /** Own messages whose recall is on its way. */
  const recallingIds = ref<readonly string[]>([]);
  /** Milliseconds in which a message can be taken back. */
  const retractTime = ref(120_000);
  /** Milliseconds in which the text of a message that was taken back can be written anew. */
  const editTime = ref(300_000);
  /** The message whose menu is open: it doesn't change under the person's hand. */
  let menuMessageId = '';
  let deferred: Shown | undefined;

  const failed = () => mesBox(i18n.t('IM_MODULE.OV_Message_Operation_failed'));

  function endRecalling(messageId: string): boolean {
    waiting.end('retract', messageId);
    const was = recallingIds.value.includes(messageId);
    recallingIds.value = recallingIds.value.filter((id) => id !== messageId);
    return was;
  }

  function show({ msgId, ...change }: Shown): void {
    const notification = { msg_content_type: MSG_CONTENT_TYPE.NOTIFICATION, ...change };
    for (const window of chats.windows()) {
      window.change(msgId, ({ revoke_time }) => (revoke_time ? undefined : notification));
    }
  }

  /** Changes the stored message into a line that says who took it back. False when there is none to change. */
  async function apply(messageId: string, text: string, time: number, by?: Retraction): Promise<boolean> {
    const { database } = session();
    const [message] = await database.queryMessage(messageId);
    if (!message || (by && !(await mayRecall(message, by)))) return false;
    if (message.msg_content_type === MSG_CONTENT_TYPE.NOTIFICATION) return true;
    const conversation = list.conversationOf(message.user_id ?? '');
    if (conversation?.msgId === messageId) {
      const change = { lastMessage: text, lastMessageDate: time, msgTypeValue: MSG_CONTENT_TYPE.NOTIFICATION };
      await updateLastMessage(conversation.userId, { ...change, msgId: messageId });
    }
    await kindOf(message).takeBack?.(message, { database, ...files }, !by);
    // Last: a recall that was cut off before this comes again, and is done again.
    await database.setRevoked({
      revokeTime: time,
      msgContentType: MSG_CONTENT_TYPE.NOTIFICATION,
      msgContent: text,
      msgId: messageId,
    });
    return true;
  }

  /** Only who wrote a message may take it back, and the manager of its group. */
  async function mayRecall(
    message: Pick<ChatMessage, 'user_id' | 'sender_id' | 'chat_type'>,
    { userId, conversationId }: Retraction,
  ): Promise<boolean> {
    if (message.user_id !== conversationId) return false;
    if (message.sender_id === userId) return true;
    if (message.chat_type !== CHAT_TYPE.GROUP) return false;
    const [group] = await session().database.queryGroup(conversationId);
    return group?.manager_id === userId;
  }

  async function updateLastMessage(
    conversationId: string,
    change: { msgId: string; lastMessage: string; lastMessageDate: number; msgTypeValue?: number },
  ): Promise<void> {
    const conversation = list.conversationOf(conversationId);
    if (!conversation) return;
    list.updateConversations([{ userId: conversationId, sendMsgStatus: SEND_MSG_STATUS.SEND_SUCCESS, ...change }]);
    await session().database.saveConversation(conversationRow(conversation));
  }

  /** The user has taken a message back here. The answer says so and, should it be lost, the message server's notice. */
  async function endRecall(msgId: string, time: number): Promise<void> {
    endRecalling(msgId);
    const text = i18n.t('IM_MODULE.OV_Message_recall_tips');
    if (await apply(msgId, text, time)) show({ msgId, msg_content: text, revoke_time: String(time) });
  }

  function closeMessageMenu(): void {
    menuMessageId = '';
    if (deferred) show(deferred);
    deferred = undefined;
  }

  return {
    recallingIds,
    retractTime,
    editTime,

    /** As the message server says; seconds. */
    setRecallTimes(times: { retractTime?: number; editTime?: number }) {
      if (times.retractTime !== undefined) retractTime.value = times.retractTime * 1000;
      if (times.editTime !== undefined) editTime.value = times.editTime * 1000;
    },

    /** Takes back a message of the open chat that the user sent. */
    async recall(messageId: string): Promise<void> {
      const chat = chats.messageWindow.value;
      const message = chat?.find(messageId);
      if (!chat || !message || message.revoke_time || recallingIds.value.includes(messageId)) return;
      const { im, over } = session();
      recallingIds.value = [...recallingIds.value, messageId];
      const giveUp = () => {
        if (over.aborted || !endRecalling(messageId)) return;
        im.drop('retract', messageId);
        failed();
      };
      waiting.expectAnswer('retract', messageId, giveUp);
      await im.retractMsg(chat, messageId, message.seq);
    },

    async recallAck({ msgId, resultCode }: { msgId: string; resultCode: number }): Promise<void> {
      const wasWaiting = endRecalling(msgId);
      if (resultCode !== 0) {
        if (wasWaiting) failed();
        return;
      }
      await endRecall(msgId, Date.now());
    },
    endRecall,

    async catchRecall(retraction: Retraction): Promise<void> {
      const { msgId, userId, time } = retraction;
      const { userId: ownId, database } = session();
      let text = i18n.t('IM_MODULE.OV_Message_recall_tips');
      if (userId !== ownId) {
        const [user] = social.nameOf(userId) ? [] : await database.queryUserName(userId);
        const name = social.nameOf(userId) || user?.remark_name || user?.nick_name;
        text = i18n.t('IM_MODULE.OV_Message_recall_byothers', [isNoNickName(name)]);
      }
      if (!(await apply(msgId, text, time, retraction))) return;
      const shown = { msgId, msg_content: text, revoke_time: String(time) };
      if (msgId === menuMessageId) deferred = shown;
      else show(shown);
    },

    /** The text of an own message that was taken back, to be written anew. */
    async recalledText(messageId: string): Promise<string> {
      const [revoked] = await session().database.queryRevokedContent(messageId);
      return revoked?.content ?? '';
    },

    openMessageMenu(messageId: string) {
      // Another menu may have given way to this one.
      closeMessageMenu();
      menuMessageId = messageId;
    },
    closeMessageMenu,

    updateLastMessage,
    clearRecalls() {
      recallingIds.value = [];
      menuMessageId = '';
      deferred = undefined;
    },
  };
}
