import { ref, shallowReactive, shallowRef } from 'vue';
import type { ChatType } from '@/platform/im/common/types';
import type { MessageDatabase, MessageInsert, PageRow } from '../../common/database';
import { MESSAGE } from '../../common/databaseRecords';
import { SEND_MSG_STATUS } from '../../common/messageValues';
import { compareSeq, nextSeq } from '../../common/sequence';
import type { Chat } from '../session';

const PAGE_SIZE = 20;

/** A message of an open chat. Without a `seq` it is on its way to get one. */
export type ChatMessage = Omit<PageRow, '_id' | 'seq'> & { _id?: number; seq: string | null };

/** What is about to be stored as its chat shows it. */
export function shownMessage(insert: MessageInsert): ChatMessage {
  const columns = Object.entries(MESSAGE).map(([column, field]) => [column, insert[field] ?? null]);
  const inserted = Object.fromEntries(columns) as Pick<ChatMessage, keyof typeof MESSAGE>;
  return { ...inserted, revoke_time: null, seq: insert.seq ? String(insert.seq) : null };
}

/** A message as it was inserted. */
export const insertOf = (message: ChatMessage) =>
  Object.fromEntries(Object.entries(MESSAGE).map(([column, field]) => [field, message[column as keyof typeof MESSAGE]])) as Omit<MessageInsert, 'userId'>;

/** The newest messages of one chat, oldest first, from the database and from what happens meanwhile. */
export class MessageWindow implements Chat {
  /** Another list when messages come, go or move; a message itself changes in place. */
  readonly messages = shallowRef<readonly ChatMessage[]>([]);
  readonly hasMore = ref(false);
  #oldest?: Pick<PageRow, 'seq' | '_id'>;
  #reading?: Promise<void>;
  #isRead = false;
  /** What happened during a read: its rows are from before that. */
  #meanwhile?: (() => void)[];

  constructor(
    readonly chatType: ChatType,
    readonly id: string,
    private readonly database: Pick<MessageDatabase, 'queryMessagesBefore'>,
  ) {}

  /** Puts the next older messages before the others. Calls that come meanwhile end with the first. */
  readOlder(): Promise<void> {
    this.#reading ??= this.#read().finally(() => (this.#reading = undefined));
    return this.#reading;
  }

  find(messageId: string): ChatMessage | undefined {
    return this.messages.value.find(({ msg_id }) => msg_id === messageId);
  }

  /** The place after the last message; nothing until the chat has been read. */
  get nextSeq(): string | undefined {
    const last = this.messages.value.findLast(({ seq }) => seq !== null);
    return last || this.#isRead ? nextSeq(last?.seq) : undefined;
  }

  /** Gives up all but the newest ones. The others can be read again. */
  forgetOlder(kept: number): void {
    const messages = this.messages.value.slice(-kept);
    const [oldest] = messages;
    if (this.#reading || messages.length < kept || !oldest?.seq) return;
    // Those with the same number are read again, too, and known by their ids.
    this.#oldest = { seq: oldest.seq, _id: Number.MAX_SAFE_INTEGER };
    this.messages.value = messages;
    this.hasMore.value = true;
  }

  /** One that is there already takes its new place. */
  add(...added: ChatMessage[]): void {
    const ids = new Set(added.map(({ msg_id }) => msg_id));
    const messages = this.messages.value.filter(({ msg_id }) => !ids.has(msg_id));
    for (const message of added) place(messages, shallowReactive(message));
    this.messages.value = messages;
  }

  change(messageId: string, change: (message: ChatMessage) => Partial<ChatMessage> | undefined): void {
    this.#meanwhile?.push(() => this.change(messageId, change));
    const message = this.find(messageId);
    if (!message) return;
    const { seq } = message;
    Object.assign(message, change(message));
    if (message.seq !== seq) this.add(message);
  }

  /** The server has numbered a message. What was written after it and isn't sent stays behind it. */
  sent(messageId: string, seq: string): void {
    this.#meanwhile?.push(() => this.sent(messageId, seq));
    const messages = this.messages.value;
    const at = messages.findIndex(({ msg_id }) => msg_id === messageId);
    if (at < 0) return;
    const behind = messages.slice(at + 1).filter((each) => isUnsent(each) && !(compareSeq(each.seq, seq) > 0));
    messages[at]!.seq = seq;
    for (const each of behind) each.seq = nextSeq(seq);
    this.add(messages[at]!, ...behind);
  }

  remove(messageId: string): void {
    this.#meanwhile?.push(() => this.remove(messageId));
    this.messages.value = this.messages.value.filter(({ msg_id }) => msg_id !== messageId);
  }

  async #read(): Promise<void> {
    const meanwhile: (() => void)[] = (this.#meanwhile = []);
    try {
      const page = await this.database.queryMessagesBefore(this.id, PAGE_SIZE, this.#oldest);
      this.#oldest = page.at(-1) ?? this.#oldest;
      this.hasMore.value = page.length === PAGE_SIZE;
      const held = new Set(this.messages.value.map(({ msg_id }) => msg_id));
      const older = page.filter(({ msg_id }) => !held.has(msg_id)).map((row) => shallowReactive(row));
      this.messages.value = [...older.reverse(), ...this.messages.value];
      this.#isRead = true;
      // Those that were written before the last number was known.
      for (const message of this.messages.value) message.seq ??= this.nextSeq!;
    } finally {
      this.#meanwhile = undefined;
    }
    for (const happen of meanwhile) happen();
  }
}

const isUnsent = ({ send_msg_status }: ChatMessage) =>
  send_msg_status === SEND_MSG_STATUS.SEND_ING || send_msg_status === SEND_MSG_STATUS.SEND_FAIL;

function place(messages: ChatMessage[], message: ChatMessage): void {
  let at = messages.length;
  while (at > 0 && compareSeq(messages[at - 1]!.seq, message.seq) > 0) at--;
  messages.splice(at, 0, message);
}
