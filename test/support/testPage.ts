import { EventEmitter } from 'node:events';
import type { Socket } from 'node:net';
import { Agent, buildConnector } from 'undici';
import type { Messages, Page } from '@/platform/runtime/main/types';
import { serveSockets } from '@/platform/socket/main';
import type { PageLine } from '@/platform/socket/renderer/connection';

type Listener = (...args: unknown[]) => unknown;

/** A page and its controller in one process, with a network that can be cut. */
export class TestPage {
  /** Every frame between module and server. */
  readonly frames: string[] = [];
  readonly line: PageLine;
  readonly #sockets = new Set<Socket>();
  readonly #window = new EventEmitter();

  constructor() {
    const [asked, told, heard] = [new Map<string, Listener>(), new Map<string, Listener>(), new EventEmitter()];
    heard.setMaxListeners(0);
    const note = (args: unknown[]) => void this.frames.push(args.map(String).join(' '));
    // These stand in for the runtime's generic methods, whose types only their callers know.
    const page = {
      id: 1,
      window: {
        once: (event: string, listener: Listener) => (
          this.#window.once(event, listener), () => this.#window.off(event, listener)
        ),
      },
      send: ({ name }: { name: string }, ...args: unknown[]) => {
        note(args);
        if (!this.isDeaf) setImmediate(() => heard.emit(name, ...args));
      },
    } as unknown as Page;
    const messages = {
      on: ({ name }: { name: string }, listener: Listener) => told.set(name, listener),
      answer: ({ name }: { name: string }, listener: Listener) => asked.set(name, listener),
    } as unknown as Messages;
    serveSockets(messages, async () => this.#agent, {});
    this.line = {
      ask: async ({ name }: { name: string }, ...args: unknown[]) => asked.get(name)?.(page, ...args),
      send: ({ name }: { name: string }, ...args: unknown[]) => {
        note(args);
        setImmediate(() => told.get(name)?.(page, ...args));
      },
      on: ({ name }: { name: string }, listener: Listener) => (
        heard.on(name, listener),
        () => heard.off(name, listener)
      ),
    } as unknown as PageLine;
  }

  /** As if the person closed its window. */
  close(): void {
    this.#window.emit('closed');
  }

  /** What the servers say is lost. */
  isDeaf = false;
  /** No connection comes about. */
  isCut = false;

  /** Breaks all connections; what was on its way is lost. */
  cut(): void {
    for (const socket of this.#sockets) socket.destroy();
    this.#sockets.clear();
  }

  readonly #connect = buildConnector({});
  readonly #agent = new Agent({
    connect: (options, callback) =>
      this.#connect(options, (error, socket) => {
        if (socket) this.#sockets.add(socket as Socket);
        if (this.isCut) this.cut();
        if (error) callback(error, null);
        else callback(null, socket!);
      }),
  });
}
