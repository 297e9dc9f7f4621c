import type { PageRuntime } from '@/platform/runtime/renderer/types';
import type { ClientFrame, RequestTable, ServerFrame } from '../common/frames';
import { CLIENT_CLOSE, SOCKET_CLOSE, SOCKET_ENDED, SOCKET_FRAME, SOCKET_OPEN, SOCKET_SEND } from '../common/line';

/** Milliseconds that the server has for an answer. A connection on which one is overdue counts as lost. */
const PATIENCE = 15_000;

/** The server refused a request as wrong. Every other error of a request means that the connection has ended. */
export class Refusal extends Error {}

interface Waiting {
  resolve(answer: unknown): void;
  reject(error: Error): void;
  timer: ReturnType<typeof setTimeout>;
}

export type PageLine = Pick<PageRuntime, 'ask' | 'send' | 'on'>;

interface Target {
  /** A page has one connection at a time for each. */
  purpose: string;
  /** The server's, or that of a lookup that names it. */
  address: string;
}

/**
 * One connection to a server that answers the requests of `Requests`. Every request ends: with its answer, or with the
 * connection. What comes first is dealt with first: an answer's followers have run before the next notice is told.
 */
export class Connection<Requests extends RequestTable<keyof Requests>, Notice = never> {
  /** How it ended: the server's closing code, or 0. */
  readonly ended: Promise<{ code: number; reason: string }>;
  readonly #line: PageLine;
  readonly #notify?: (notice: Notice) => void;
  readonly #name = crypto.randomUUID();
  readonly #waiting = new Map<number, Waiting>();
  readonly #subscriptions: (() => void)[];
  #lastRequest = 0;
  #isOpen = true;
  #tellEnd!: (end: { code: number; reason: string }) => void;

  private constructor(line: PageLine, notify?: (notice: Notice) => void) {
    this.#line = line;
    this.#notify = notify;
    this.ended = new Promise((resolve) => (this.#tellEnd = resolve));
    this.#subscriptions = [
      line.on(SOCKET_FRAME, (name, frame) => {
        if (name === this.#name) this.#receive(frame);
      }),
      line.on(SOCKET_ENDED, (name, code, reason) => {
        if (name === this.#name) this.#end(code, reason);
      }),
    ];
  }

  static async open<Requests extends RequestTable<keyof Requests>, Notice = never>(
    line: PageLine,
    { purpose, address }: Target,
    notify?: (notice: Notice) => void,
  ): Promise<Connection<Requests, Notice>> {
    const connection = new Connection<Requests, Notice>(line, notify);
    try {
      await line.ask(SOCKET_OPEN, connection.#name, purpose, address);
    } catch (error) {
      connection.#end();
      throw error;
    }
    return connection;
  }

  get isOpen(): boolean {
    return this.#isOpen;
  }

  /** `wait`: milliseconds that the server may take its time, beside those that everything may take. */
  request<Name extends keyof Requests & string>(
    name: Name,
    request: Requests[Name][0],
    wait = 0,
  ): Promise<Requests[Name][1]> {
    return new Promise((resolve, reject) => {
      if (!this.#isOpen) {
        reject(new Error('The connection has ended'));
        return;
      }
      const id = ++this.#lastRequest;
      const timer = setTimeout(() => this.close(CLIENT_CLOSE.LOST), wait + PATIENCE);
      // The answer's type belongs to the request's name, which the frame repeats only as a number.
      this.#waiting.set(id, { resolve: resolve as (answer: unknown) => void, reject, timer });
      const frame: ClientFrame = [id, name, request];
      this.#line.send(SOCKET_SEND, this.#name, JSON.stringify(frame));
    });
  }

  close(code: number = CLIENT_CLOSE.DONE): void {
    if (!this.#isOpen) return;
    this.#line.send(SOCKET_CLOSE, this.#name, code);
    this.#end();
  }

  #receive(text: string): void {
    const [id, content, failure] = JSON.parse(text) as ServerFrame;
    if (id === 0) {
      this.#notify?.(content as Notice);
      return;
    }
    const waiting = this.#waiting.get(id);
    if (!waiting) return;
    this.#waiting.delete(id);
    clearTimeout(waiting.timer);
    if (failure === undefined) waiting.resolve(content);
    else waiting.reject(new Refusal(failure));
  }

  #end(code = 0, reason = ''): void {
    if (!this.#isOpen) return;
    this.#isOpen = false;
    for (const end of this.#subscriptions) end();
    for (const { timer, reject } of this.#waiting.values()) {
      clearTimeout(timer);
      reject(new Error('The connection has ended'));
    }
    this.#waiting.clear();
    this.#tellEnd({ code, reason });
  }
}
