import type { PageRuntime } from '@/platform/runtime/renderer/types';
import { IM_CLOSE, IM_ENDED, IM_FRAME, IM_OPEN, IM_SEND } from '../common/line';
import {
  NEXT_WAIT,
  type AnswerOf,
  type ClientFrame,
  type RequestName,
  type RequestOf,
  type ServerFrame,
} from '../common/protocol';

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

/** One connection to the message server. Every request ends: with its answer, or with the connection. */
export class Connection {
  /** How it ended: the server's closing code, or 0. */
  readonly ended: Promise<{ code: number; reason: string }>;
  readonly #line: PageLine;
  readonly #name = crypto.randomUUID();
  readonly #waiting = new Map<number, Waiting>();
  readonly #subscriptions: (() => void)[];
  #lastRequest = 0;
  #isOpen = true;
  #tellEnd!: (end: { code: number; reason: string }) => void;

  private constructor(line: PageLine) {
    this.#line = line;
    this.ended = new Promise((resolve) => (this.#tellEnd = resolve));
    this.#subscriptions = [
      line.on(IM_FRAME, (name, frame) => {
        if (name === this.#name) this.#receive(frame);
      }),
      line.on(IM_ENDED, (name, code, reason) => {
        if (name === this.#name) this.#end(code, reason);
      }),
    ];
  }

  /** `module` has one connection at a time; `route` is the address of the route lookup. */
  static async open(line: PageLine, module: string, route: string): Promise<Connection> {
    const connection = new Connection(line);
    try {
      await line.ask(IM_OPEN, connection.#name, module, route);
    } catch (error) {
      connection.#end();
      throw error;
    }
    return connection;
  }

  get isOpen(): boolean {
    return this.#isOpen;
  }

  request<Name extends RequestName>(name: Name, request: RequestOf<Name>): Promise<AnswerOf<Name>> {
    return new Promise((resolve, reject) => {
      if (!this.#isOpen) {
        reject(new Error('The connection has ended'));
        return;
      }
      const id = ++this.#lastRequest;
      const timer = setTimeout(() => this.close(), name === 'next' ? NEXT_WAIT + PATIENCE : PATIENCE);
      // The answer's type belongs to the request's name, which the frame repeats only as a number.
      this.#waiting.set(id, { resolve: resolve as (answer: unknown) => void, reject, timer });
      const frame: ClientFrame = [id, name, request];
      this.#line.send(IM_SEND, this.#name, JSON.stringify(frame));
    });
  }

  close(): void {
    if (!this.#isOpen) return;
    this.#line.send(IM_CLOSE, this.#name);
    this.#end();
  }

  #receive(text: string): void {
    const [id, answer, failure] = JSON.parse(text) as ServerFrame;
    const waiting = this.#waiting.get(id);
    if (!waiting) return;
    this.#waiting.delete(id);
    clearTimeout(waiting.timer);
    if (failure === undefined) waiting.resolve(answer);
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
