import { serialByKey } from '@/common/serial';
import { scopedLogger } from '@/framework/common/logger';
import { IM, type MediaRecord, type SendableMessage } from '@/platform/im/renderer';
import type { Acknowledgement } from '@/platform/im/common/types';
import type { MessageInsert } from '../../common/database';
import { CHAT_TYPE, MSG_CONTENT_TYPE, MSG_STATUS, SEND_MSG_STATUS } from '../../common/messageValues';
import { quietly, SignedOut } from '../database';
import { isFriendOrTeammate } from '../people/friends';
import type { Chat, Session } from '../session';
import { conversationRow, type ConversationList } from './conversations';
import { insertOf, shownMessage, type ChatMessage } from './messageWindow';
import type { OpenChat } from './openChat';
import type { Patience } from './patience';
import type { SocialLists } from './social';

const log = scopedLogger('IMPlugin', 'imsns');

const SENT = 1;

const MEDIA = {
  image: IM.SNSImageMessage,
  file: IM.SNSFileMessage,
  audio: IM.SNSAudioMessage,
  video: IM.SNSVideoMessage,
};

interface StoredMedia extends Omit<MediaRecord, 'to' | 'type'> {
  id: string;
  infoType: keyof typeof MEDIA;
}

export interface LocalTip {
  /** The kind of the tip, out of `SEND_MSG_STATUS`. */
  status: number;
  text?: string;
  seq?: string | number;
  /** Now, where none is given. */
  date?: number;
  /** The conversation goes on showing its last message. */
  isUnlisted?: boolean;
}

interface Outgoing {
  row: MessageInsert & { msgId: string };
  message: SendableMessage;
  /** Takes the place of the message that has its id. */
  isAgain?: boolean;
  /** What goes first. The message stands in its chat meanwhile. */
  before?: Promise<unknown>;
}

/** Everything that the user writes: shown at once, then stored, then sent. */
export function sending(list: ConversationList, chats: OpenChat, social: SocialLists, waiting: Patience, session: () => Session) {
  /** Messages of one chat leave in the order in which they were written, whatever each has to wait for. */
  let inTurn = serialByKey();
  /** Messages without an answer, with their chats. */
  const awaited = new Map<string, string>();
  /** Who hears whether a message was sent, by its id. */
  const endings = new Map<string, (isSent: boolean) => void>();

  /** The part of a message's row that is the same for all kinds. */
  function rowOf({ chatType, id }: Chat, msgId: string): Outgoing['row'] {
    const { userId } = session();
    return {
      senderId: userId,
      userId: id,
      msgId,
      chatType: chatType === 'chat' ? CHAT_TYPE.SINGLE : CHAT_TYPE.GROUP,
      msgDate: Date.now(),
      msgStatus: MSG_STATUS.MESSAGE,
      sendMsgStatus: SEND_MSG_STATUS.SEND_ING,
      msgReceicerId: id,
      seq: chats.windowsOf(id)[0]?.nextSeq,
    };
  }

  /** Shows a message and stores it with its conversation. */
  function store({ database }: Session, chat: Chat, row: Outgoing['row'], isAgain = false): Promise<unknown> {
    for (const window of chats.windowsOf(chat.id)) window.add(shownMessage(row));
    const conversation = listSent(chat, row);
    return isAgain
      ? Promise.all([database.replaceMessage(row), database.saveConversation(conversation)])
      : database.insertMessages([row], undefined, [conversation]);
  }

  /** Ends when the message is stored and on its way, or shown as failed. */
  async function send(chat: Chat, { row, message, isAgain = false, before }: Outgoing): Promise<void> {
    const current = session();
    awaited.set(row.msgId, chat.id);
    const stored = store(current, chat, row, isAgain);
    // Told when it is this message's turn.
    stored.catch(() => undefined);
    await before;
    // It was deleted meanwhile.
    if (!awaited.has(row.msgId)) return;
    expectAnswer(current, chat, row.msgId);
    await deliver(current, chat, message, stored);
  }

  /** Hands a message over when its turn has come, or fails it. */
  async function deliver(current: Session, chat: Chat, message: SendableMessage, stored?: Promise<unknown>): Promise<void> {
    const { msgId } = message;
    await inTurn(chat.id, async () => {
      try {
        await stored;
        await handOver(current, chat, message);
      } catch (error) {
        if (error instanceof SignedOut) return;
        log.error(`${msgId} could not be sent:`, error);
        await ackMsg({ msgId, result: 0, seq: 0 });
      }
    });
  }

  /** Who a chat is with, also where the list doesn't have it yet. */
  function faceOf(id: string) {
    const { userName, image_url } = list.conversationOf(id) ?? {};
    return { userId: id, userName: userName || social.nameOf(id), image_url: image_url || social.pictureOf(id) };
  }

  function listSent({ id }: Chat, row: MessageInsert) {
    list.updateConversations([
      {
        ...faceOf(id),
        chatType: row.chatType as number,
        msgId: String(row.msgId),
        lastMessage: String(row.msgContent ?? ''),
        lastMessageDate: row.msgDate as number,
        msgTypeValue: row.msgContentType as number,
        sendMsgStatus: SEND_MSG_STATUS.SEND_ING,
        sendMsgType: true,
        // Who writes to a group has read it.
        ...(row.chatType === CHAT_TYPE.GROUP && { msgUnreadNum: 0 }),
      },
    ]);
    return conversationRow(list.conversationOf(id)!);
  }

  /** While the contacts can't be had, the message server decides. */
  async function mayWriteTo({ chatType, id }: Chat, current = session()): Promise<boolean> {
    return chatType === 'groupchat' || ((await isFriendOrTeammate(current, social, id)) ?? true);
  }

  async function handOver(current: Session, chat: Chat, message: SendableMessage): Promise<void> {
    if (chat.chatType === 'chat') {
      if (!(await mayWriteTo(chat, current))) {
        await ackMsg({ msgId: message.msgId, result: 0, seq: 0 });
        await addRelationTip(chat, message.msgId);
        return;
      }
      if (!current.im.imIsLogined) {
        await ackMsg({ msgId: message.msgId, result: 0, seq: 0 });
        return;
      }
    }
    current.over.throwIfAborted();
    // It has waited for too long, or was deleted.
    if (!awaited.has(message.msgId)) return;
    await current.im.sendMsg(message);
  }

  function expectAnswer(current: Session, { id: chatId }: Chat, messageId: string): void {
    awaited.set(messageId, chatId);
    waiting.expectAnswer('send', messageId, () => void quietly(giveUp(current, messageId)));
  }

  function expectNoAnswer(messageId: string): void {
    waiting.end('send', messageId);
    awaited.delete(messageId);
  }

  /** It is shown as failed and isn't sent any more. A late answer still counts. */
  async function giveUp({ database, im, over }: Session, messageId: string): Promise<void> {
    if (over.aborted) return;
    expectNoAnswer(messageId);
    im.drop('send', messageId);
    for (const window of chats.windows()) {
      window.change(messageId, ({ send_msg_status }) =>
        send_msg_status === SEND_MSG_STATUS.SEND_ING ? { send_msg_status: SEND_MSG_STATUS.SEND_FAIL } : undefined,
      );
    }
    await database.failIfSending(messageId);
    end(messageId, false);
  }

  /** The answer to a message, whenever it comes: shown and stored. */
  async function ackMsg({ msgId, result, seq }: Acknowledgement, sendedTime = Date.now()): Promise<void> {
    expectNoAnswer(msgId);
    const status = result === SENT ? SEND_MSG_STATUS.SEND_SUCCESS : SEND_MSG_STATUS.SEND_FAIL;
    for (const window of chats.windows()) {
      window.change(msgId, () => ({ send_msg_status: status, msg_date: sendedTime }));
      if (seq) window.sent(msgId, String(seq));
    }
    // Somebody else's message may have an earlier number and still come later.
    const conversation = seq && list.conversationListSpec.value.find((each) => each.msgId === msgId);
    if (conversation) list.changeConversation(conversation.userId, { seq: String(seq) });
    await session().database.setSendStatus({ msgid: msgId, status, seq: seq || undefined, sendedTime });
    end(msgId, result === SENT);
  }

  function end(messageId: string, isSent: boolean): void {
    endings.get(messageId)?.(isSent);
    endings.delete(messageId);
  }

  /** The message is gone here, so it goes nowhere, unless it is on its way already. */
  function dropMessage(messageId: string): void {
    if (!awaited.has(messageId)) return;
    expectNoAnswer(messageId);
    session().im.drop('send', messageId);
    end(messageId, false);
  }

  /** Says beside a message that its receiver is no friend; once a message, also when it is sent again. */
  async function addRelationTip(chat: Chat, failedId: string): Promise<void> {
    const { database } = session();
    if ((await database.queryMessagesByContent(failedId)).length > 0) return;
    await addLocalTip(chat, { status: SEND_MSG_STATUS.NOT_FRIEND_TIP, text: failedId });
  }

  /** Writes a line of the client's own into a chat. Those about encryption and abroad stand in a group only once. */
  async function addLocalTip(chat: Chat, { status, text = '', seq, date, isUnlisted }: LocalTip): Promise<void> {
    const { database } = session();
    const isOnce = status === SEND_MSG_STATUS.GROUP_ENCRYPT_TIP || status === SEND_MSG_STATUS.GLOBAL_GROUP_TIP;
    if (isOnce && chat.chatType !== 'chat' && (await database.queryTipStatuses(chat.id, [status])).length > 0) return;
    const row: MessageInsert = {
      ...rowOf(chat, crypto.randomUUID()),
      msgContent: text,
      msgContentType: MSG_CONTENT_TYPE.NOTIFICATION,
      msgStatus: MSG_STATUS.LOCAL,
      sendMsgStatus: status,
      ...(seq !== undefined && { seq }),
      ...(date !== undefined && { msgDate: date }),
    };
    for (const window of chats.windowsOf(chat.id)) window.add(shownMessage(row));
    // A message may have come while the tip was on its way.
    const isNewest = (row.msgDate as number) >= (list.conversationOf(chat.id)?.lastMessageDate ?? 0);
    const isListed = !isUnlisted && isNewest && (isOnce || status === SEND_MSG_STATUS.INVITED_TIP);
    if (isListed) {
      list.updateConversations([
        {
          ...faceOf(chat.id),
          chatType: row.chatType as number,
          msgId: String(row.msgId),
          lastMessage: text,
          lastMessageDate: row.msgDate as number,
          msgTypeValue: MSG_CONTENT_TYPE.NOTIFICATION,
          sendMsgStatus: status,
        },
      ]);
    }
    await database.insertMessages([row], undefined, isListed ? [conversationRow(list.conversationOf(chat.id)!)] : []);
  }

  return {
    /** Sends a text, in groups with the ids of the members that it mentions; its message's id. It goes after what is `before` it. */
    async sendText(chat: Chat, text: string, mentioned: readonly string[] = [], before?: Promise<unknown>): Promise<string> {
      const refer = [...new Set(mentioned)].map((each) => `${each}|`).join('');
      const row = { ...rowOf(chat, crypto.randomUUID()), ...textFields(text, refer) };
      await send(chat, { row, message: textMessage(chat, row, text, refer), before });
      return row.msgId;
    },

    /** Waits until a message is sent, or has failed. */
    async isSent(messageId: string): Promise<boolean> {
      const ending = new Promise<boolean>((resolve) => endings.set(messageId, resolve));
      const [message] = await session().database.queryMessage(messageId);
      const isOnItsWay = message?.send_msg_status === SEND_MSG_STATUS.SEND_ING;
      // What was deleted has not failed.
      if (!isOnItsWay) end(messageId, !message || message.send_msg_status === SEND_MSG_STATUS.SEND_SUCCESS);
      return ending;
    },

    /** Sends a failed text again, as the newest message of the open chat. */
    async resendText(message: ChatMessage): Promise<void> {
      const { msg_id: messageId, msg_content: content, msg_data1: refer } = message;
      const chat = chats.messageWindow.value;
      if (!chat) return;
      const text = content ?? '';
      const row = { ...insertOf(message), ...rowOf(chat, messageId!), ...textFields(text, refer) };
      await send(chat, { row, message: textMessage(chat, row, text, refer ?? ''), isAgain: true });
    },

    /** Sends a record that another client shows as a card. */
    async sendCustom(chat: Chat, content: object): Promise<void> {
      const text = JSON.stringify(content);
      const row = { ...rowOf(chat, crypto.randomUUID()), msgContentType: MSG_CONTENT_TYPE.OTHER_CARD };
      log.info('$customMsg', row.msgId);
      await send(chat, { row, message: customMessage(chat, row.msgId, text) });
    },

    /** Sends a record that stands in no chat. */
    async sendUnlisted(chat: Chat, content: object): Promise<void> {
      await session().im.sendMsg(customMessage(chat, crypto.randomUUID(), JSON.stringify(content)));
    },

    mayWriteTo,

    /**
     * A message whose file is still to go to the server: shown and stored, not sent. The tip that its receiver is no friend
     * stands above a picture and below a file.
     */
    async addMedia(chat: Chat, id: string, media: Omit<MessageInsert, 'userId' | 'msgId'>, mayWrite: boolean): Promise<ChatMessage> {
      const isPicture = media.msgContentType === MSG_CONTENT_TYPE.IMAGE;
      if (!mayWrite && isPicture) await addRelationTip(chat, id);
      const row = { ...rowOf(chat, id), ...media };
      await store(session(), chat, row);
      if (!mayWrite && !isPicture) await addRelationTip(chat, id);
      return shownMessage(row);
    },

    /** Sends a file whose bytes are on the server already, and whose message stands in the chat. */
    async sendMedia(chat: Chat, media: StoredMedia): Promise<void> {
      const current = session();
      const message = new MEDIA[media.infoType]({ ...media, from: current.userId, to: chat.id, type: chat.chatType });
      expectAnswer(current, chat, media.id);
      await deliver(current, chat, message);
    },

    /** A failed message's file is on its way again, as the newest message of its chat. */
    async beginAgain(chat: Chat, { msg_id, msg_content, msg_content_type }: ChatMessage): Promise<void> {
      const { database } = session();
      const [msgid, status, sendedTime] = [msg_id!, SEND_MSG_STATUS.SEND_ING, Date.now()];
      const seq = chats.windowsOf(chat.id)[0]?.nextSeq;
      const row = { ...rowOf(chat, msgid), msgContent: msg_content, msgContentType: msg_content_type };
      chats.changeMessage(msgid, { send_msg_status: status, msg_date: sendedTime, ...(seq && { seq }) });
      await Promise.all([
        database.setSendStatus({ msgid, status, seq, sendedTime }),
        database.saveConversation(listSent(chat, row)),
      ]);
    },

    ackMsg,
    addLocalTip,
    dropMessage,
    /** A chat's messages are gone here: those that aren't on their way already go nowhere. */
    dropMessagesOf(id: string) {
      for (const [messageId, chatId] of awaited) if (chatId === id) dropMessage(messageId);
    },
    clearSending() {
      for (const messageId of awaited.keys()) expectNoAnswer(messageId);
      inTurn = serialByKey();
      endings.clear();
    },
  };

  /** Whom it mentions is kept, to be alerted when it is sent again. */
  function textFields(text: string, refer: string | null) {
    return { msgContent: text, msgContentType: MSG_CONTENT_TYPE.TEXT, extraData: refer || undefined };
  }

  function textMessage({ chatType, id }: Chat, { msgId }: { msgId: string }, body: string, refer: string) {
    return new IM.SNSTextMessage({ id: msgId, from: session().userId, to: id, type: chatType, body, refer });
  }

  function customMessage({ chatType, id }: Chat, msgId: string, content: string) {
    const groupversion = chatType === 'groupchat' ? '2' : undefined;
    return new IM.SNSCustomMessage({ id: msgId, from: session().userId, to: id, type: chatType, content, groupversion });
  }
}

export type Sending = ReturnType<typeof sending>;
