import { randomBytes } from 'node:crypto';
import type { WebSocket } from 'ws';
import type { Channel, PageHello } from '../common/channel';
import { type FromPage, type Notice, NOTICES, type PlacedBounds, REPLACED, RuntimeError, type ToPage, trimmed } from '../common/wire';
import { failureOf, type MessageTable } from './messages';
import type { AppWindow, Page, RuntimeLog } from './types';

export interface LineOptions {
  table: MessageTable;
  log: RuntimeLog;
  title?: string;
  handOver?: () => Record<string, unknown> | Promise<Record<string, unknown>>;
  /** The page has got its hello. */
  connected(): void;
  notice(notice: Notice): void;
  framed: boolean;
  isResizable(): boolean;
  /** The person drags the window or one of its edges. */
  placed(bounds: PlacedBounds): void;
}

function isMessage(value: unknown): value is FromPage {
  if (!Array.isArray(value)) return false;
  const [kind, first, second, third] = value as unknown[];
  if (kind === 'send') return typeof first === 'string' && Array.isArray(second);
  if (kind === 'ask') return typeof first === 'number' && typeof second === 'string' && Array.isArray(third);
  if (kind === 'place') return first instanceof Object && Object.values(first).every(Number.isFinite);
  return kind === 'notice' && NOTICES.some((notice) => notice === first);
}

/** The controller's end of the line to one page. It outlives the page's connections, which end with each reload. */
export class Line implements Page {
  /** Known to the page alone; whoever shows it is the page. */
  readonly secret = randomBytes(32).toString('base64url');
  #socket: WebSocket | undefined;
  #isReady = false;
  #waiting: string[] = [];
  #isGone = false;

  constructor(
    readonly window: AppWindow,
    private readonly options: LineOptions,
  ) {}

  get id(): number {
    return this.window.id;
  }

  get kind(): string {
    return this.window.kind;
  }

  send<Args extends readonly unknown[]>(channel: Channel<Args, unknown>, ...args: Args): void {
    if (this.#isGone) return;
    const text = JSON.stringify(['send', channel.name, trimmed(args)] satisfies ToPage);
    if (this.#isReady) this.#socket?.send(text);
    else this.#waiting.push(text);
  }

  /** The page has gone; with a new one its line begins anew. */
  end(): void {
    this.#isGone = true;
    this.#waiting = [];
    this.#socket?.terminate();
  }

  async connect(socket: WebSocket): Promise<void> {
    const { log } = this.options;
    this.#socket?.close(REPLACED);
    this.#socket = socket;
    this.#isReady = false;
    this.#isGone = false;
    socket.on('message', (data) => this.#receive(socket, String(data)));
    // An oversized message ends the line; the page connects again.
    socket.on('error', (error) => log.warn(`line of window ${this.id}:`, error.message));
    socket.on('close', () => {
      if (this.#socket !== socket) return;
      this.#socket = undefined;
      this.#isReady = false;
    });
    let greeting: ToPage;
    try {
      const { framed, handOver } = this.options;
      const handed = (await handOver?.()) ?? {};
      const hello: PageHello = { windowId: this.id, kind: this.kind, framed, resizable: this.options.isResizable(), handed };
      greeting = ['hello', hello, this.options.title];
    } catch (error) {
      log.error(`values for window ${this.id} (${this.kind}):`, error);
      greeting = ['unready', failureOf(error)];
    }
    if (this.#socket !== socket) return;
    this.#post(socket, greeting);
    if (greeting[0] !== 'hello') return;
    this.#isReady = true;
    for (const text of this.#waiting.splice(0)) socket.send(text);
    this.options.connected();
  }

  /** Answers a blocking request of the page: the name of a channel and its arguments. */
  async answerNow(text: string): Promise<string> {
    try {
      const [name, args] = JSON.parse(text) as unknown[];
      if (typeof name !== 'string' || !Array.isArray(args)) throw new RuntimeError('This is no request.', 'REFUSED');
      const value = await this.options.table.ask(this, name, args);
      return JSON.stringify(value === undefined ? ['answer', 0] : ['answer', 0, value]);
    } catch (error) {
      return JSON.stringify(['failure', 0, failureOf(error)] satisfies ToPage);
    }
  }

  #post(socket: WebSocket, message: ToPage): void {
    // To a line that has broken meanwhile nothing is sent: the page has ended its calls itself.
    if (socket.readyState === socket.OPEN) socket.send(JSON.stringify(message));
  }

  #receive(socket: WebSocket, text: string): void {
    let message: unknown;
    try {
      message = JSON.parse(text);
    } catch {
      // Refused below.
    }
    if (!isMessage(message)) {
      this.options.log.warn(`refused a malformed message of window ${this.id} (${this.kind})`);
      return;
    }
    if (message[0] === 'send') return this.options.table.tell(this, message[1], message[2]);
    if (message[0] === 'notice') return this.options.notice(message[1]);
    if (message[0] === 'place') return this.options.placed(message[1]);
    const [, id, name, args] = message;
    this.options.table
      .ask(this, name, args)
      // A value that can't be written as JSON is a failure too.
      .then((value) => this.#post(socket, value === undefined ? ['answer', id] : ['answer', id, value]))
      .catch((error: unknown) => this.#post(socket, ['failure', id, failureOf(error)]));
  }
}
