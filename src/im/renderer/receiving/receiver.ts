import { getDefultUrl } from '@/common/defaultPicture';
import { scopedLogger } from '@/framework/common/logger';
import { isGroupNotice, type AnyGroupNotice, type ReceivedMessage } from '@/platform/im/common/types';
import type { ReceivedMark } from '../../common/database';
import { CHAT_TYPE, MSG_CONTENT_TYPE, SEND_MSG_STATUS } from '../../common/messageValues';
import { parse } from '../../common/peerRecord';
import { compareSeq } from '../../common/sequence';
import { SignedOut } from '../database';
import { GroupNotices } from '../people/groups/groupNotices';
import type { ConversationRecord } from '../records';
import type { Session } from '../session';
import type { ImsnsStore } from '../store';
import { conversationRow } from '../store/conversations';
import { shownMessage } from '../store/messageWindow';
import { readArrival, type Arrival } from './arrival';
import { Strangers } from './strangers';
import { TaskQueue } from './taskQueue';

const log = scopedLogger('msgHandlers', 'imsns');

/** While more messages wait, the message server is not asked for the next ones. */
const ROOM = 2000;
const FIRST_PAUSE = 500;
const LONGEST_PAUSE = 30_000;

type Conversation = Partial<ConversationRecord> & { userId: string };

const isSentHere = ({ action, msgType }: ReceivedMessage) => msgType === 'echo' && action !== 'retract';

export interface ReceiverParts {
  session: Session;
  store: ImsnsStore;
  /** Hears of everything that has come, once it is shown. */
  arrived(arrivals: readonly Arrival[]): void;
  meetingInvitation(message: ReceivedMessage): void;
}

/**
 * Takes received messages into the store and the database. The mark up to which everything is stored moves with the
 * messages: whatever is lost on the way here, with the program or the session, is fetched again from there.
 */
export class Receiver {
  readonly receiveQueue: TaskQueue<ReceivedMessage>;
  readonly #strangers: Strangers;
  readonly #notices: GroupNotices;
  /** Received, and neither stored nor dropped while later ones are: the mark stays before them. */
  readonly #behind = new Set<ReceivedMessage>();
  #mark?: ReceivedMark;
  #highest = 0;
  /** Messages with a higher number are new for certain; of the others some may be stored, or all. */
  #missedUpTo = Infinity;

  constructor(private readonly parts: ReceiverParts) {
    const { session, store } = parts;
    this.receiveQueue = new TaskQueue((messages) => this.#take(messages), (error) => {
      if (!(error instanceof SignedOut)) log.error('Received messages could not be dealt with:', error);
    });
    this.#notices = new GroupNotices(session, store);
    this.#strangers = new Strangers(session, store, (known, dropped) => {
      for (const message of dropped) this.#behind.delete(message);
      void this.receiveQueue.push(...known);
    });
  }

  /** The version up to which all messages are stored; nothing before the first one. */
  async lastVersion(): Promise<number | undefined> {
    const [stored] = await this.#insist(() => this.parts.session.database.queryVersion('message'));
    if (stored) this.#mark ??= { version: stored.version, seq: stored.update_time };
    return stored?.version ? Number(stored.version) : undefined;
  }

  /** The messages up to this number that are still to come were sent before there was a connection. */
  expectMissed(upTo: number): void {
    this.#missedUpTo = this.#missedUpTo === Infinity ? upTo : Math.max(this.#missedUpTo, upTo);
  }

  /**
   * No message up to this version is missing. That makes the first mark where no message has made one: the server would
   * count as known here what another device of the person fetches next.
   */
  async begin(version: number): Promise<void> {
    if (!this.#mark) await this.#save([], { version, seq: version });
  }

  /** Without a mark the server would go on from what it has handed over, so that has to be stored first. */
  accept(message: ReceivedMessage): Promise<void> | undefined {
    log.info('Received', message.msgId, message.msgType, message.seq, message.preseq);
    const stored = this.receiveQueue.push(message);
    return this.#mark && this.receiveQueue.length < ROOM ? undefined : stored;
  }

  async #take(given: ReceivedMessage[]): Promise<void> {
    const { session, store } = this.parts;
    // Those that waited for the contacts stand behind later ones, such as their own recall.
    const messages = given.toSorted((a, b) => a.seq - b.seq);
    for (const message of messages) this.#behind.add(message);
    this.#highest = messages.reduce((highest, { seq }) => Math.max(highest, seq), this.#highest);
    // On a new device all friends are unknown until the first list is here.
    const isUnknown = ({ chatType, sender }: ReceivedMessage) => chatType === 'chat' && !store.isFriendOrTeammate(sender);
    if (!store.contactList.length && messages.some(isUnknown)) await session.social.contacts.waittingFetchContact();
    const open = messages.filter((message) => !this.#strangers.keep(message));
    await this.#confirm(open.filter(isSentHere));

    let arrivals: Arrival[] = [];
    for (const message of await this.#withoutStored(open.filter((message) => !isSentHere(message)))) {
      if (message.action === 'retract') {
        // What it takes back may have come just before.
        await this.#save(arrivals);
        arrivals = [];
        await this.#insist(() => this.#retract(message));
        continue;
      }
      if (this.#notices.isOwnDismissal(message)) {
        await this.#save(arrivals);
        arrivals = [];
        await this.#insist(() => this.#notices.apply(message));
        continue;
      }
      const arrival = await this.#read(message);
      if (arrival) arrivals.push(arrival);
    }
    await this.#save(arrivals, this.#markAfter(open));
    for (const message of open) this.#behind.delete(message);
    if (arrivals.some(({ isNotice, conversationId }) => isNotice && conversationId === store.currentChatId)) {
      await store.refreshCurrentGroup();
    }
  }

  /** How far everything is dealt with once these messages are. */
  #markAfter(messages: ReceivedMessage[]): ReceivedMark | undefined {
    const at = (seq: number) => ({ version: seq, seq });
    if (this.#behind.size === messages.length) {
      return this.#highest > Number(this.#mark?.seq ?? 0) ? at(this.#highest) : undefined;
    }
    // The first mark begins before what is left behind; then it stays there.
    return this.#mark ? undefined : at(Math.min(...[...this.#behind].map(({ seq }) => seq)) - 1);
  }

  /** What was sent here has arrived, also where no answer said so. What is stored no more was deleted. */
  async #confirm(echoes: ReceivedMessage[]): Promise<void> {
    if (!echoes.length) return;
    const { session, store } = this.parts;
    const rows = await this.#insist(() => session.database.queryMessagesByIds(echoes.map(({ msgId }) => msgId)));
    const sent = new Set(rows.filter((row) => row.send_msg_status !== SEND_MSG_STATUS.SEND_SUCCESS).map(({ msg_id }) => msg_id));
    for (const { msgId, seq, ts } of echoes) {
      if (sent.has(msgId)) await this.#insist(() => store.ackMsg({ msgId, result: 1, seq }, Number(ts)));
    }
  }

  /** Drops what is stored already, and gives stored messages that could not be read yet their text. */
  async #withoutStored(messages: ReceivedMessage[]): Promise<ReceivedMessage[]> {
    const ids = messages.filter(({ action, seq }) => action !== 'retract' && seq <= this.#missedUpTo).map(({ msgId }) => msgId);
    const stored = new Map<string | null, number | null>();
    if (ids.length) {
      const rows = await this.#insist(() => this.parts.session.database.queryMessagesByIds(ids));
      for (const { msg_id, msg_content_type } of rows) stored.set(msg_id, msg_content_type);
    }
    const fresh: ReceivedMessage[] = [];
    for (const message of messages) {
      if (message.action === 'retract' || !stored.has(message.msgId)) {
        fresh.push(message);
        if (message.action !== 'retract') stored.set(message.msgId, null);
      } else if (stored.get(message.msgId) === MSG_CONTENT_TYPE.CIPHER_TEXT && message.msgType !== 'cipherText') {
        await this.#insist(() => this.#decrypted(message));
      }
    }
    return fresh;
  }

  /** The message has its place in the chat already. */
  async #decrypted(message: ReceivedMessage): Promise<void> {
    const { store, session } = this.parts;
    const { conversationId, row } = readArrival(message, session.userId, store.nameOf);
    const [stored] = await session.database.queryMessage(row.msgId);
    if (stored?.msg_content_type !== MSG_CONTENT_TYPE.CIPHER_TEXT) return;
    const readable = { ...row, seq: String(stored.seq), msgDate: stored.msg_date ?? row.msgDate };
    for (const window of store.windowsOf(conversationId)) if (window.find(row.msgId)) window.add(shownMessage(readable));
    await session.database.replaceMessage(readable);
    if (store.conversationOf(conversationId)?.msgId !== row.msgId) return;
    const { msgContent: lastMessage, msgContentType: msgTypeValue, msgDate: lastMessageDate } = readable;
    await store.updateLastMessage(conversationId, { msgId: row.msgId, lastMessage, lastMessageDate, msgTypeValue });
  }

  async #retract({ msgId, msgType, retractMsgId, sender, receiver, ts }: ReceivedMessage): Promise<void> {
    const { store, session } = this.parts;
    if (msgType === 'echo') return store.endRecall(retractMsgId, Number(ts));
    const [first = '', member] = sender.split('/');
    const userId = member ?? first;
    const conversationId = member || userId === session.userId ? receiver : userId;
    await store.catchRecall({ msgId: retractMsgId || msgId, userId, conversationId, time: Number(ts) });
  }

  /** Nothing for what has no place in a chat. */
  async #read(message: ReceivedMessage): Promise<Arrival | undefined> {
    const { store, session, meetingInvitation } = this.parts;
    try {
      if (message.msgType === 'custom') {
        const { type, customType } = parse(message.content);
        if (customType === 'meeting-invite' && message.chatType === 'chat') meetingInvitation(message);
        if (type !== 'link') return undefined;
      }
      if (!isGroupNotice(message)) return readArrival(message, session.userId, store.nameOf);
      const text = await this.#noticeText(message);
      if (!text) return undefined;
      const arrival = readArrival(message, session.userId, store.nameOf, text);
      // Whoever leaves a group wants no new chat that says so.
      if (this.#notices.isOwnLeaving(message) && !store.conversationOf(arrival.conversationId)) return undefined;
      return { ...arrival, isAboutOthers: !this.#notices.isAboutSelf(message) };
    } catch (error) {
      if (error instanceof SignedOut) throw error;
      log.error(`${message.msgId} can't be shown:`, error);
      return undefined;
    }
  }

  /** Does what the notice tells; empty where the chat shows nothing of it. */
  async #noticeText(notice: AnyGroupNotice): Promise<string> {
    const { changedGroups } = this.parts.session.social;
    const outdated = await this.#notices.apply(notice);
    const text = await this.#notices.textOf(notice);
    if (outdated) await this.#insist(() => changedGroups.add(outdated));
    return text;
  }

  /** Shows the messages, then stores them with their conversations and the mark in one call. */
  async #save(arrivals: Arrival[], mark?: ReceivedMark): Promise<void> {
    if (!arrivals.length && !mark) return;
    const { store, session, arrived } = this.parts;
    const unlisted = await this.#introduce(arrivals);
    const changes = this.#conversations(arrivals, unlisted);
    store.updateConversations(changes);
    for (const id of new Set(arrivals.map(({ conversationId }) => conversationId))) {
      const messages = arrivals.filter(({ conversationId }) => conversationId === id).map(({ row }) => shownMessage(row));
      for (const window of store.windowsOf(id)) window.add(...messages);
    }
    let rows = arrivals.map(({ row }) => row);
    let isFirst = true;
    await this.#insist(async () => {
      if (!isFirst && rows.length) {
        // The answer may have been lost, not the call.
        const stored = await session.database.queryMessagesByIds(rows.map(({ msgId }) => msgId));
        rows = rows.filter(({ msgId }) => !stored.some(({ msg_id }) => msg_id === msgId));
      }
      isFirst = false;
      const conversations = changes.map(({ userId }) => store.conversationOf(userId)).filter((each) => each !== undefined);
      await session.database.insertMessages(rows, mark, conversations.map(conversationRow));
    });
    if (mark) this.#mark = mark;
    if (arrivals.length) arrived(arrivals);
  }

  /** What the new conversations are called, and groups that nobody has named yet. A group that the user isn't in gets none. */
  async #introduce(arrivals: Arrival[]): Promise<Map<string, Conversation>> {
    const { store, session } = this.parts;
    const { database, social } = session;
    const known = new Map<string, Conversation>();
    const asked = new Set<string>();
    for (const { conversationId: userId, isGroup } of arrivals) {
      const listed = store.conversationOf(userId);
      if (asked.has(userId) || (listed && (!isGroup || listed.userName))) continue;
      asked.add(userId);
      if (!isGroup) {
        const [user] = await this.#insist(() => database.queryUser(userId));
        const userName = user?.remark_name || user?.nick_name || store.nameOf(userId);
        known.set(userId, { userId, chatType: CHAT_TYPE.SINGLE, userName, image_url: user?.image_url || getDefultUrl(userId) });
      } else if (listed || (await this.#insist(() => social.groupService.ensureGroup(userId)))) {
        const group = await this.#insist(() => store.describeGroup(userId));
        // One that is deleted meanwhile, as when the user leaves the group, must not come back.
        if (listed) store.changeConversation(userId, group);
        else known.set(userId, { userId, chatType: CHAT_TYPE.GROUP, ...group });
      }
    }
    return known;
  }

  #conversations(arrivals: Arrival[], unlisted: Map<string, Conversation>): Conversation[] {
    const { store } = this.parts;
    const changes = new Map<string, Conversation>();
    for (const { conversationId: id, isGroup, isOwn, isNotice, row } of arrivals) {
      const listed = store.conversationOf(id);
      const change = changes.get(id) ?? unlisted.get(id) ?? (listed && { userId: id });
      if (!change) continue;
      const { msgUnreadNum = 0, seq = '0' } = { ...listed, ...change };
      const isRead = id === store.currentChatId || (isOwn && isGroup && !isNotice);
      change.msgUnreadNum = isRead ? 0 : msgUnreadNum + (isOwn || isNotice ? 0 : 1);
      // One that comes late changes no more than the count.
      if (compareSeq(seq, row.seq) <= 0) {
        Object.assign(change, {
          seq: row.seq,
          msgId: row.msgId,
          lastMessage: row.msgContent,
          lastMessageDate: row.msgDate,
          msgTypeValue: row.msgContentType,
          sendMsgStatus: SEND_MSG_STATUS.SEND_SUCCESS,
          sendMsgType: isOwn,
        });
      }
      changes.delete(id);
      changes.set(id, change);
    }
    return [...changes.values()];
  }

  /** Does it until it succeeds or the session is over: nothing is lost while the database can't be written. */
  async #insist<T>(work: () => Promise<T>): Promise<T> {
    const { over } = this.parts.session;
    for (let pause = FIRST_PAUSE; ; pause = Math.min(pause * 2, LONGEST_PAUSE)) {
      try {
        return await work();
      } catch (error) {
        if (over.aborted || error instanceof SignedOut) throw new SignedOut();
        log.error('Received messages wait for the database:', error);
        await new Promise((resolve) => setTimeout(resolve, pause));
      }
    }
  }
}
