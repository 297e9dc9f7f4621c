import { defineStore } from 'pinia';
import { scopedLogger } from '@/framework/common/logger';
import { useRootStore } from '@/renderer/store/root';
import { ASSISTANT_CONVERSATION_ID } from '../../common/messageValues';
import { quietly, SignedOut } from '../database';
import type { ConversationRecord } from '../records';
import type { Chat, Session } from '../session';
import { kindOf } from '../messages/kinds';
import { mtService } from '../transfers/mtService';
import { chatRecords } from './chatRecords';
import { connectionState } from './connection';
import { conversationList, conversationRow, listedRecord } from './conversations';
import { forwarding } from './forwarding';
import { friends } from './friends';
import { groupFaces } from './groupFaces';
import { groups } from './groups';
import { mentions } from './mentions';
import type { ChatMessage } from './messageWindow';
import { openChat } from './openChat';
import { patience } from './patience';
import { profiles } from './profiles';
import { recalling } from './recall';
import { sending } from './sending';
import { socialLists } from './social';
import { standingTips } from './standingTips';

export type { ChatMessage } from './messageWindow';

const log = scopedLogger('store/index', 'imsns');

/** So many conversations come first, then so many at a time: reading thousands at once would stop the page. */
const FIRST_PART = 100;
const PART = 1000;

/** Everything that the messaging pages show and do, for the person who is signed in. */
export const useImsnsStore = defineStore('imsns', () => {
  const root = useRootStore();
  let running: Session | undefined;
  const session = () => {
    if (!running) throw new SignedOut();
    return running;
  };

  const list = conversationList((unread) => root.initTotalUnreadNum(unread));
  const social = socialLists();
  const connection = connectionState();
  const records = chatRecords(session);
  const chats = openChat(list, records, session);
  const waiting = patience(connection.isOffline);
  const sends = sending(list, chats, social, waiting, session);
  const files = mtService(chats, records, sends, session);
  const forwards = forwarding(list, social, sends, files);
  const recalls = recalling(list, chats, social, files, waiting, session);
  const tips = standingTips(list, chats, sends, root, session);
  const mentioning = mentions(session);
  const faces = groupFaces(session);
  const naming = profiles(list, chats, social, faces, session);
  const friending = friends(session);

  function cleanSNSCache(): void {
    log.info('cleanSNSCache');
    list.clearConversations();
    social.clearSocialLists();
    connection.clearConnection();
    chats.clearOpenChat();
    recalls.clearRecalls();
    sends.clearSending();
    files.clearTransfers();
    records.clearRecords();
    tips.clearTips();
    mentioning.atArr.clear();
    faces.groupFaces.clear();
    friending.goOnAdding(undefined);
  }

  async function deleteConversation(userId: string): Promise<void> {
    const { database } = session();
    if (userId === ASSISTANT_CONVERSATION_ID) {
      await database.deleteAllGroupNotifies();
      return session().social.groupNotifySync.show();
    }
    list.removeConversation(userId);
    tips.forgetTips(userId);
    sends.dropMessagesOf(userId);
    await files.cancelTransfersOf(userId);
    await Promise.all([
      database.deleteConversationRow(userId),
      database.deleteConversationMessages(userId),
      database.deleteRevokesOf(userId),
    ]);
  }

  return {
    ...list,
    ...social,
    ...connection,
    ...chats,
    ...recalls,
    ...sends,
    ...files,
    ...forwards,
    openedRecord: records.openedRecord,
    closeRecord: records.closeRecord,
    mediaBeside: records.mediaBeside,
    /** Shows what was forwarded together; pictures that are missing are fetched. */
    openRecord(message: ChatMessage) {
      records.openedRecord.value = records.recordOf(message);
      files.fetchRecord(message);
    },
    /** Sends a failed message of the open chat again. */
    async resend(messageId: string): Promise<void> {
      const message = chats.messageWindow.value?.find(messageId);
      if (message) await kindOf(message).sendAgain?.(message, { ...sends, ...files });
    },
    serverAsked: waiting.asked,
    ...mentioning,
    ...faces,
    tipArrival: tips.tipArrival,
    ...naming,
    ...friending,
    ...groups(session),

    /** The store works for this session from now on, and shows its conversations once this ends. */
    async begin(next: Session): Promise<void> {
      running = next;
      for (let from = 0, size = FIRST_PART; ; from += size, size = PART) {
        const rows = await next.database.queryConversationList(from, size);
        // Each comes before the ones that are listed already when their dates are the same.
        list.updateConversations(rows.map(listedRecord).reverse());
        if (rows.length < size) break;
      }
      void quietly(naming.nameGroups());
      await mentioning.restoreMentions();
    },
    /** Forgets everything about the person who has signed out. */
    end(): void {
      running = undefined;
      cleanSNSCache();
    },

    /** Shows a chat, from its newest messages on. Its conversation is read then, and so is what mentioned the user. */
    async openConversation(chat: Chat): Promise<void> {
      await Promise.all([chats.openConversation(chat), mentioning.deleteAtArr(chat.id)]);
    },

    updateConversationListSpec: (record: ConversationRecord) => list.updateConversations([record]),
    /** Lists a conversation that begins without a message. One that is listed stays as it is. */
    async ConvListFromFriendList(record: ConversationRecord): Promise<void> {
      if (list.conversationOf(record.userId)) return;
      list.updateConversations([record]);
      await session().database.saveConversation(conversationRow(list.conversationOf(record.userId)!));
    },
    /** Deletes the conversation with everything in it. */
    deleteConversation,

    /** Deletes a message of the open chat. */
    async removeMessage(messageId: string): Promise<void> {
      const chat = chats.messageWindow.value;
      if (!chat?.find(messageId)) return;
      sends.dropMessage(messageId);
      if (files.transfers.has(messageId)) await files.cancelTransfer(messageId);
      chat.remove(messageId);
      await session().database.deleteMessage(messageId);
      if (list.conversationOf(chat.id)?.msgId !== messageId) return;
      const last = chat.messages.value.at(-1);
      await recalls.updateLastMessage(chat.id, {
        msgId: last?.msg_id ?? '',
        lastMessage: last?.msg_content ?? '',
        lastMessageDate: last?.msg_date ?? Date.now(),
        msgTypeValue: last?.msg_content_type ?? undefined,
      });
    },

    /** What was written in a chat and not sent. */
    async readDraft(conversationId: string): Promise<string> {
      const [draft] = await session().database.queryDraft(conversationId);
      return draft?.msg_content ?? '';
    },
    async saveDraft(conversationId: string, text: string): Promise<void> {
      const { database } = session();
      await Promise.all([database.saveDraft(conversationId, text), database.setConversationDraft(conversationId, text)]);
    },
  };
});

export type ImsnsStore = ReturnType<typeof useImsnsStore>;
