import type { Channel } from '../common/channel';
import { RuntimeError, type Failure } from '../common/wire';
import type { Dispose, HandlerOptions, Messages, RuntimeLog, Sender } from './types';

// The compiler holds handlers to their channel's types where they are added; here only the name is known.
interface Handler {
  run(sender: Sender, ...args: never): unknown;
  from: readonly string[];
}

export function failureOf(error: unknown): Failure {
  if (!(error instanceof Error)) return { message: String(error) };
  const { code } = error as { code?: unknown };
  return { message: error.message, ...(typeof code === 'string' || typeof code === 'number' ? { code } : {}) };
}

const mayCall = (handler: Handler, sender: Sender) => handler.from.includes(sender.kind);

/** Brings what pages send to its handlers. */
export class MessageTable implements Messages {
  readonly #listeners = new Map<string, Set<Handler>>();
  readonly #answers = new Map<string, Handler>();

  constructor(private readonly log: RuntimeLog) {}

  on<Args extends readonly unknown[]>(
    channel: Channel<Args, unknown>,
    handler: (sender: Sender, ...args: Args) => void,
    options?: HandlerOptions,
  ): Dispose {
    const entry = { run: handler, from: options?.from ?? channel.from ?? [] };
    const listeners = this.#listeners.get(channel.name) ?? new Set();
    this.#listeners.set(channel.name, listeners.add(entry));
    return () => {
      listeners.delete(entry);
    };
  }

  answer<Args extends readonly unknown[], Reply>(
    channel: Channel<Args, Reply>,
    handler: (sender: Sender, ...args: Args) => Reply | Promise<Reply>,
    options?: HandlerOptions,
  ): Dispose {
    if (this.#answers.has(channel.name)) throw new Error(`"${channel.name}" is answered already.`);
    const entry = { run: handler, from: options?.from ?? channel.from ?? [] };
    this.#answers.set(channel.name, entry);
    return () => {
      if (this.#answers.get(channel.name) === entry) this.#answers.delete(channel.name);
    };
  }

  tell(sender: Sender, name: string, args: unknown[]): void {
    const listeners = [...(this.#listeners.get(name) ?? [])].filter((handler) => mayCall(handler, sender));
    if (listeners.length === 0) this.#refuse(sender, name);
    for (const { run } of listeners) {
      // One that fails doesn't keep the others from the message.
      void (async () => run(sender, ...(args as never)))().catch((error: unknown) => this.log.error(`message "${name}":`, error));
    }
  }

  /** Fails for whatever isn't answered. */
  async ask(sender: Sender, name: string, args: unknown[]): Promise<unknown> {
    const handler = this.#answers.get(name);
    if (!handler || !mayCall(handler, sender)) {
      this.#refuse(sender, name);
      throw new RuntimeError(`"${name}" is not answered to this page.`, 'REFUSED');
    }
    return handler.run(sender, ...(args as never));
  }

  #refuse(sender: Sender, name: string): void {
    this.log.warn(`refused message ${JSON.stringify(name.slice(0, 100))} of window ${sender.id} (${sender.kind})`);
  }
}
