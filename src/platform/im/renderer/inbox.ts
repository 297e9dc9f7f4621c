import { NEXT_WAIT, type Envelope } from '../common/protocol';
import type { ConversationRequest, ConversationState, ReceivedMessage } from '../common/types';
import type { Connection } from './connection';

interface Reader {
  /** Nothing for what can't be shown. Fails only when the connection has ended. */
  read(envelope: Envelope): Promise<ReceivedMessage | undefined>;
  /** Awaited before the next message. */
  deliver(message: ReceivedMessage): Promise<void>;
}

/**
 * Fetches messages and hands them over one by one, each once, in the order of their numbers. The server is told that a
 * message has arrived by asking for the next ones, so that what a lost connection took along comes again.
 */
export class Inbox {
  readonly #reader: Reader;
  /** The highest number handed over, if any; whoever asks from an older one has those messages on their way. */
  #delivered = -1;
  #previous: Promise<void> = Promise.resolve();
  /** The connection whose messages come by themselves. */
  #followed?: Connection;
  /** Collects what is asked for while a list is being looked at. */
  #asked?: ConversationRequest[];

  constructor(reader: Reader) {
    this.#reader = reader;
  }

  /**
   * Shows the conversations with news since `version`, fetches those asked for meanwhile, then all new messages. Ends
   * before the new ones, with the number up to which nothing is missing.
   */
  async catchUp(
    connection: Connection,
    version: number | undefined,
    show: (conversations: ConversationState[]) => unknown,
  ): Promise<number | undefined> {
    if (this.#followed === connection) {
      await show([]);
      return undefined;
    }
    this.#followed = connection;
    try {
      const since = Math.max(version ?? -1, this.#delivered);
      const { readSeq, upTo, conversations } = await connection.request('list', since < 0 ? {} : { version: since });
      const asked: ConversationRequest[] = [];
      this.#asked = asked;
      try {
        await show(conversations.map(({ id, seq }) => ({ id, readSeq, seq })));
      } finally {
        this.#asked = undefined;
      }
      await this.fetch(connection, asked);
      void this.#follow(connection, upTo);
      return upTo;
    } catch (error) {
      // Without this step no message would ever come; the next connection begins with it.
      connection.close();
      throw error;
    }
  }

  /** Without a list: from where this account or device left off. */
  follow(connection: Connection): void {
    this.#followed = connection;
    void this.#follow(connection, this.#delivered < 0 ? undefined : this.#delivered);
  }

  async fetch(connection: Connection, requests: ConversationRequest[]): Promise<void> {
    if (this.#asked) {
      this.#asked.push(...requests);
      return;
    }
    const conversations = requests.map(({ covId, localSeq, seq }) => ({ id: covId, after: localSeq, upTo: seq }));
    let from = 0;
    while (conversations.length) {
      const { messages } = await connection.request('missed', { conversations, from });
      if (!messages.length) return;
      await this.#handOver(connection, messages);
      from = messages.at(-1)!.seq;
    }
  }

  async #follow(connection: Connection, after: number | undefined): Promise<void> {
    // To ask on is to say that everything before has been dealt with, also what an earlier connection brought.
    await this.#previous;
    try {
      while (connection.isOpen) {
        const page = await connection.request('next', { after }, NEXT_WAIT);
        await this.#handOver(connection, page.messages);
        after = page.after;
      }
    } catch {
      // The connection has ended; the next one goes on from `#delivered`.
      connection.close();
    }
  }

  async #handOver(connection: Connection, envelopes: Envelope[]): Promise<void> {
    const messages = await Promise.all(envelopes.map((envelope) => this.#reader.read(envelope)));
    this.#previous = this.#previous.then(async () => {
      for (const [index, message] of messages.entries()) {
        if (!connection.isOpen) return;
        this.#delivered = Math.max(this.#delivered, envelopes[index]!.seq);
        if (message) await this.#reader.deliver(message);
      }
    });
    await this.#previous;
  }
}
