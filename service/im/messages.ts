import type { Database } from 'better-sqlite3-multiple-ciphers';
import type { AnswerOf, Envelope, RequestOf } from '@/platform/im/common/protocol';

export interface NewMessage {
  /** Unique among its sender's. */
  id: string;
  /** Empty for the service's own notices; so is `deviceId`. */
  from: string;
  deviceId: string;
  chatType: Envelope['chatType'];
  to: string;
  body: string;
  retracts?: string;
  /** Everybody who gets it, the sender's other devices included. */
  userIds: string[];
}

/** A client that reads: what its own device sent comes back without its body. */
export interface Reader {
  userId: string;
  deviceId: string;
  /** The account session in which it reads. */
  session: string;
}

export interface StoredMessage {
  seq: number;
  senderId: string;
  time: number;
  recalled: number;
}

interface Row {
  seq: number;
  preseq: number;
  id: string;
  time: number;
  chat_type: Envelope['chatType'];
  sender_id: string;
  device_id: string;
  receiver_id: string;
  body: string;
  retracts: string | null;
}

const PAGE_SIZE = 100;
/** Characters of bodies, after which a page ends. */
const PAGE_LENGTH = 1_000_000;

const FOR_READER = `im_inbox JOIN im_message USING (seq) WHERE user_id = @userId AND recalled = 0`;

export class Messages {
  readonly #database: Database;
  readonly #known;
  readonly #insert;
  readonly #enter;
  readonly #next;
  readonly #latest;
  /** The number of the message; that of the first one when the id comes again. */
  readonly add: (message: NewMessage) => { seq: number; isNew: boolean };

  constructor(database: Database) {
    this.#database = database;
    this.#known = database
      .prepare<[string, string], number>('SELECT seq FROM im_message WHERE sender_id = ? AND id = ?')
      .pluck();
    this.#insert = database
      .prepare<[object], number>(
        `INSERT INTO im_message
           (seq, id, sender_id, device_id, chat_type, receiver_id, conversation, preseq, time, body, retracts)
         VALUES (MAX(@time, (SELECT COALESCE(MAX(seq), 0) + 1 FROM im_message)), @id, @from, @deviceId, @chatType, @to, @conversation,
           (SELECT COALESCE(MAX(seq), 0) FROM im_message WHERE conversation = @conversation), @time, @body, @retracts)
         RETURNING seq`,
      )
      .pluck();
    this.#enter = database.prepare('INSERT INTO im_inbox (user_id, seq, conversation_id) VALUES (?, ?, ?)');
    this.#next = database.prepare<[Reader & { after: number }], Row>(
      `SELECT im_message.* FROM ${FOR_READER} AND im_inbox.seq > @after ORDER BY im_inbox.seq LIMIT ${PAGE_SIZE}`,
    );
    this.#latest = database
      .prepare<[string], number>('SELECT COALESCE(MAX(seq), 0) FROM im_inbox WHERE user_id = ?')
      .pluck();
    this.add = database.transaction((message) => this.#add(message));
  }

  /** The number of a message that the user has sent already. */
  sent(userId: string, id: string): number | undefined {
    return this.#known.get(userId, id);
  }

  #add({ userIds, ...message }: NewMessage): { seq: number; isNew: boolean } {
    const { id, from, chatType, to, retracts = null } = message;
    const known = this.sent(from, id);
    if (known !== undefined) return { seq: known, isNew: false };
    const seq = this.#insert.get({ ...message, retracts, conversation: nameOf(chatType, from, to), time: Date.now() })!;
    for (const userId of new Set(userIds))
      this.#enter.run(userId, seq, chatType === 'chat' && userId === to ? from : to);
    return { seq, isNew: true };
  }

  /** By its id among the user's own, and by its number too among everybody's in the conversation. */
  find(userId: string, { chatType, id, messageId, seq }: RequestOf<'retract'>): StoredMessage | undefined {
    return this.#database
      .prepare<[object], StoredMessage>(
        `SELECT seq, sender_id AS senderId, time, recalled FROM im_message
         WHERE conversation = @conversation AND id = @messageId AND (sender_id = @userId OR seq = @seq)`,
      )
      .get({ conversation: nameOf(chatType, userId, id), messageId, userId, seq });
  }

  /** Takes the text out; who hasn't fetched the message never will. */
  recall(seq: number, notice: NewMessage): void {
    this.#database.transaction(() => {
      this.#database.prepare("UPDATE im_message SET recalled = 1, body = '' WHERE seq = ?").run(seq);
      this.add(notice);
    })();
  }

  next(reader: Reader, after: number): Envelope[] {
    return page(reader, this.#next.iterate({ ...reader, after }));
  }

  missed(reader: Reader, { conversations, from }: RequestOf<'missed'>): AnswerOf<'missed'> {
    const lowest = Math.min(...conversations.map(({ after }) => after));
    const rows = this.#database
      .prepare<[object], Row>(
        // Only for an id that is text SQLite makes an index; without one, many conversations take minutes.
        `WITH asked AS MATERIALIZED (
           SELECT CAST(value ->> 'id' AS TEXT) AS id, MIN(value ->> 'after') AS since, MAX(value ->> 'upTo') AS up_to
           FROM json_each(@conversations) GROUP BY 1)
         SELECT im_message.* FROM im_inbox CROSS JOIN asked ON asked.id = conversation_id JOIN im_message USING (seq)
         WHERE user_id = @userId AND recalled = 0 AND seq > @after AND seq > since AND seq <= up_to
         ORDER BY seq LIMIT ${PAGE_SIZE}`,
      )
      .iterate({ ...reader, after: Math.max(from, lowest), conversations: JSON.stringify(conversations) });
    return { messages: page(reader, rows) };
  }

  list(reader: Reader, version: number | undefined): AnswerOf<'list'> {
    const readSeq = version ?? this.fetched(reader);
    const conversations = this.#database
      .prepare<[object], { id: string; seq: number }>(
        `SELECT conversation_id AS id, MAX(im_inbox.seq) AS seq FROM ${FOR_READER} AND im_inbox.seq > @readSeq
         GROUP BY conversation_id ORDER BY 2`,
      )
      .all({ ...reader, readSeq });
    return { readSeq, upTo: conversations.at(-1)?.seq ?? readSeq, conversations };
  }

  latest({ userId }: Reader): number {
    return this.#latest.get(userId)!;
  }

  /** The number up to which some client of the user has fetched. */
  fetched({ userId }: Reader): number {
    return (
      this.#database.prepare<[string], number>('SELECT seq FROM im_fetched WHERE user_id = ?').pluck().get(userId) ?? 0
    );
  }

  setFetched({ userId }: Reader, seq: number): void {
    this.#database
      .prepare(
        `INSERT INTO im_fetched (user_id, seq) VALUES (?, ?)
         ON CONFLICT (user_id) DO UPDATE SET seq = excluded.seq WHERE excluded.seq > seq`,
      )
      .run(userId, seq);
  }

  forget(userId: string, conversationId: string): void {
    this.#database
      .prepare('DELETE FROM im_inbox WHERE user_id = ? AND conversation_id = ?')
      .run(userId, conversationId);
  }
}

/** Both sides of a single chat have one name for it. */
export function nameOf(chatType: Envelope['chatType'], userId: string, id: string): string {
  return chatType === 'chat' ? [userId, id].sort().join('+') : id;
}

function page({ userId, deviceId }: Reader, rows: Iterable<Row>): Envelope[] {
  const messages: Envelope[] = [];
  let length = 0;
  for (const row of rows) {
    const isEcho = row.sender_id === userId && row.device_id === deviceId;
    const body = isEcho ? '' : row.body;
    messages.push({
      seq: row.seq,
      preseq: row.preseq,
      id: row.id,
      time: row.time,
      chatType: row.chat_type,
      from: row.sender_id,
      to: row.receiver_id,
      body,
      retracts: row.retracts ?? undefined,
      isEcho: isEcho || undefined,
    });
    length += body.length;
    if (length > PAGE_LENGTH) break;
  }
  return messages;
}
