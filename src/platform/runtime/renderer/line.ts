import type { Channel, PageHello } from '../common/channel';
import {
  ASK_NOW_PATH,
  type Failure,
  type FromPage,
  LINE_PATH,
  MAX_MESSAGE,
  type Notice,
  type PlacedBounds,
  PROTOCOL,
  REPLACED,
  RuntimeError,
  SECRET_HEADER,
  SECRET_PROPERTY,
  type ToPage,
  trimmed,
} from '../common/wire';
import type { PageRuntime } from './types';

/** Milliseconds between attempts to connect again: the controller is on the same machine. */
const RETRY = { first: 20, longest: 1000 };

interface Pending {
  resolve(value: unknown): void;
  reject(error: Error): void;
}

const errorOf = ({ message, code }: Failure) => new RuntimeError(message, code);
const broken = () => new RuntimeError('The line to the controller is broken.', 'LINE_BROKEN');

/** Takes the secret away, so that no later script of the page finds it. */
function takeSecret(): string {
  const holder = globalThis as { [SECRET_PROPERTY]?: string };
  const secret = holder[SECRET_PROPERTY];
  delete holder[SECRET_PROPERTY];
  if (!secret) throw new RuntimeError('This page belongs to no window of the application.', 'REFUSED');
  return secret;
}

export class PageLine implements PageRuntime {
  windowId = 0;
  framed = false;
  resizable = true;
  kind = '';
  handed: Record<string, unknown> = {};
  readonly #secret = takeSecret();
  readonly #pending = new Map<number, Pending>();
  readonly #listeners = new Map<string, Set<(...args: unknown[]) => void>>();
  #socket: WebSocket | undefined;
  #waiting: string[] = [];
  #lastId = 0;
  #retry = RETRY.first;

  async connect(): Promise<void> {
    await this.#open();
    this.#watch();
  }

  send<Args extends readonly unknown[]>(channel: Channel<Args, unknown>, ...args: Args): void {
    this.#post(['send', channel.name, trimmed(args)]);
  }

  ask<Args extends readonly unknown[], Reply>(channel: Channel<Args, Reply>, ...args: Args): Promise<Awaited<Reply>> {
    return new Promise((resolve, reject) => {
      const id = ++this.#lastId;
      this.#post(['ask', id, channel.name, trimmed(args)]);
      // The channel's type holds the other end to the reply's.
      this.#pending.set(id, { resolve: resolve as (value: unknown) => void, reject });
    });
  }

  askNow<Args extends readonly unknown[], Reply>(channel: Channel<Args, Reply>, ...args: Args): Awaited<Reply> {
    const request = new XMLHttpRequest();
    request.open('POST', ASK_NOW_PATH, false);
    request.setRequestHeader(SECRET_HEADER, this.#secret);
    request.send(JSON.stringify([channel.name, trimmed(args)]));
    if (request.status !== 200) throw new RuntimeError(`"${channel.name}" was refused.`, 'REFUSED');
    const answer = JSON.parse(request.responseText) as ToPage;
    if (answer[0] === 'failure') throw errorOf(answer[2]);
    return answer[2] as Awaited<Reply>;
  }

  on<Args extends readonly unknown[]>(channel: Channel<Args, unknown>, listener: (...args: Args) => void): () => void {
    const listeners = this.#listeners.get(channel.name) ?? new Set();
    // A function of its own: the same listener may be added twice.
    const entry = (...args: unknown[]) => listener(...(args as unknown as Args));
    this.#listeners.set(channel.name, listeners.add(entry));
    return () => {
      listeners.delete(entry);
    };
  }

  raise<Args extends readonly unknown[]>(channel: Channel<Args, unknown>, ...args: Args): void {
    this.#tell(channel.name, args);
  }

  #tell(name: string, args: readonly unknown[]): void {
    for (const listener of [...(this.#listeners.get(name) ?? [])]) {
      try {
        listener(...args);
      } catch (error) {
        // One that fails doesn't keep the others from the message.
        reportError(error);
      }
    }
  }

  #post(message: FromPage): void {
    const text = JSON.stringify(message);
    if (text.length > MAX_MESSAGE) throw new RuntimeError('The message is too large.', 'TOO_LARGE');
    if (this.#socket) this.#socket.send(text);
    else this.#waiting.push(text);
  }

  /** Settles with the controller's hello; fails if the line breaks before. */
  #open(): Promise<void> {
    return new Promise((resolve, reject) => {
      const socket = new WebSocket(`ws://${location.host}${LINE_PATH}`, [PROTOCOL, this.#secret]);
      socket.onmessage = ({ data }) => {
        const message = JSON.parse(data as string) as ToPage;
        if (message[0] === 'unready') return reject(errorOf(message[1]));
        if (message[0] !== 'hello') return this.#receive(message);
        this.#greet(message[1], message[2]);
        this.#socket = socket;
        for (const text of this.#waiting.splice(0)) socket.send(text);
        resolve();
      };
      socket.onclose = ({ code }) => {
        reject(broken());
        if (this.#socket !== socket) return;
        this.#socket = undefined;
        this.#abandon();
        if (code !== REPLACED) this.#reconnect();
      };
    });
  }

  /** The person drags the window, or one of its edges. */
  place(bounds: PlacedBounds): void {
    this.#post(['place', bounds]);
  }

  barDoubleClick(): void {
    this.#post(['notice', 'barDoubleClick']);
  }

  #greet(hello: PageHello, title?: string): void {
    Object.assign(this, hello);
    if (title && !document.title) document.title = title;
    this.#retry = RETRY.first;
  }

  #reconnect(): void {
    this.#open().catch(() => {
      // What was asked meanwhile has waited for this attempt.
      this.#abandon();
      setTimeout(() => this.#reconnect(), this.#retry);
      this.#retry = Math.min(2 * this.#retry, RETRY.longest);
    });
  }

  #abandon(): void {
    const pending = [...this.#pending.values()];
    this.#pending.clear();
    this.#waiting = this.#waiting.filter((text) => !text.startsWith('["ask"'));
    for (const { reject } of pending) reject(broken());
  }

  #receive(message: ToPage): void {
    if (message[0] === 'send') return this.#tell(message[1], message[2]);
    if (message[0] !== 'answer' && message[0] !== 'failure') return;
    const pending = this.#pending.get(message[1]);
    this.#pending.delete(message[1]);
    if (message[0] === 'answer') pending?.resolve(message[2]);
    else pending?.reject(errorOf(message[2]));
  }

  /** Tells the controller what happens to the window: the browser doesn't. */
  #watch(): void {
    const notify = (notice: Notice) => () => this.#post(['notice', notice]);
    addEventListener('focus', notify('focus'));
    addEventListener('blur', notify('blur'));
    addEventListener('resize', notify('change'));
    // Another screen, or another size of it. TypeScript knows no events of screens yet.
    (screen as unknown as EventTarget).addEventListener('change', notify('screen'));
    document.addEventListener('visibilitychange', notify('change'));
    // A window is moved by its frame, so the pointer comes back into the page afterwards.
    document.documentElement.addEventListener('pointerenter', notify('change'));
    if (document.hasFocus()) notify('focus')();
  }
}
