import type { WebSocket } from 'ws';
import { NEXT_WAIT, type AnswerOf, type Envelope, type Login } from '@/platform/im/common/protocol';
import type { Reader } from './messages';

/** Where a client's messages come from, and how far it has got. */
export interface Source {
  next(reader: Reader, after: number): Envelope[];
  /** The newest number of all that are the user's. */
  latest(reader: Reader): number;
  fetched(reader: Reader): number;
  setFetched(reader: Reader, seq: number): void;
}

/** One signed-in connection. */
export class Client implements Reader {
  readonly userId: string;
  readonly deviceId: string;
  readonly login: Login;
  /** The account session whose token opened the connection. */
  readonly session: string;
  readonly socket: WebSocket;
  readonly #source: Source;
  #wake?: () => number;
  #timer?: NodeJS.Timeout;

  constructor(socket: WebSocket, session: string, login: Login, source: Source) {
    this.socket = socket;
    this.session = session;
    this.login = login;
    this.userId = login.uid;
    this.deviceId = login.deviceId;
    this.#source = source;
  }

  /** What comes after `after`; without a promise if it is there; waits a while when there is nothing. */
  next(after?: number): AnswerOf<'next'> | Promise<AnswerOf<'next'>> {
    let position = after ?? this.#source.fetched(this);
    this.#source.setFetched(this, position);
    const look = () => {
      const messages = this.#source.next(this, position);
      // What was taken back is passed over once, not with every look.
      position = messages.at(-1)?.seq ?? Math.max(position, this.#source.latest(this));
      return messages;
    };
    const messages = look();
    if (messages.length) return { messages, after: position };
    return new Promise((resolve) => {
      const end = (found: Envelope[]) => {
        this.end();
        resolve({ messages: found, after: position });
      };
      this.#timer = setTimeout(() => end([]), NEXT_WAIT);
      this.#wake = () => {
        const found = look();
        if (found.length) end(found);
        return found.reduce((sum, { body }) => sum + body.length, 0);
      };
    });
  }

  /** There may be something new. Gives the length of the texts that are handed over. */
  wake(): number {
    return this.#wake?.() ?? 0;
  }

  /** Nobody waits any more. */
  end(): void {
    clearTimeout(this.#timer);
    this.#wake = undefined;
  }
}
