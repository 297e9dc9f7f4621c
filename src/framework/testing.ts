import { once } from 'node:events';
import type { AddressInfo, Server } from 'node:net';
import type { Messages } from '@/platform/runtime/main/types';
import type { PageRuntime } from '@/platform/runtime/renderer/types';
import { EventEmitter } from './common/events';

type Handler = (...args: unknown[]) => unknown;

/** Joins one controller and its pages: every message goes through JSON and arrives later, in the order of sending. */
export class MemoryLine {
  private readonly answers = new Map<string, Handler>();
  private readonly listeners = new Map<string, Handler>();
  private readonly windows = new Map<number, EventEmitter>();

  // These stand in for the runtime's generic methods, whose types only their callers know.
  readonly messages = {
    on: ({ name }: { name: string }, handler: Handler) => this.listeners.set(name, handler),
    answer: ({ name }: { name: string }, handler: Handler) => this.answers.set(name, handler),
  } as unknown as Messages;

  open(windowId: number, handed: Record<string, unknown> = {}, kind = 'main'): PageRuntime {
    const heard = new Map<string, Handler>();
    const window = new EventEmitter();
    this.windows.set(windowId, window);
    const page = {
      id: windowId,
      kind,
      window: {
        once(event: string, listener: Handler) {
          window.once(event, listener);
          return () => window.off(event, listener);
        },
      },
      send: ({ name }: { name: string }, ...args: unknown[]) => {
        if (!this.windows.has(windowId)) throw new Error('The window has gone');
        later(args, (copy) => heard.get(name)?.(...copy));
      },
    };
    return {
      windowId,
      kind,
      handed,
      on({ name }: { name: string }, listener: Handler) {
        heard.set(name, listener);
        return () => heard.delete(name);
      },
      send: ({ name }: { name: string }, ...args: unknown[]) =>
        later(args, (copy) => this.listeners.get(name)?.(page, ...copy)),
      ask: ({ name }: { name: string }, ...args: unknown[]) =>
        new Promise((resolve, reject) => {
          later(args, async (copy) => {
            try {
              const handler = this.answers.get(name);
              if (!handler) throw new Error(`Refused: ${name}`);
              later([await handler(page, ...copy)], ([reply]) => resolve(reply));
            } catch (error) {
              const { message, code } = error as Error & { code?: string };
              later([message, code], () => reject(Object.assign(new Error(message), { code })));
            }
          });
        }),
    } as unknown as PageRuntime;
  }

  /** The window goes without a word. */
  lose(windowId: number): void {
    this.windows.delete(windowId);
  }

  close(windowId: number): void {
    this.windows.get(windowId)?.emit('closed');
  }
}

function later(args: unknown[], deliver: (args: unknown[]) => unknown): void {
  const text = JSON.stringify(args);
  setImmediate(() => void deliver(JSON.parse(text) as unknown[]));
}

/** Starts a test's own server on this computer, and gives its address. */
export async function listen(server: Server): Promise<string> {
  await once(server.listen(0, '127.0.0.1'), 'listening');
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

/** Long enough for everything sent so far, and for what it sets off. */
export async function settled(): Promise<void> {
  for (let round = 0; round < 10; round++) await new Promise((resolve) => setImmediate(resolve));
}
