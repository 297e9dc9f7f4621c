import { Refusal } from '@/platform/socket/renderer/connection';
import type { AnswerOf, RequestOf } from '../common/protocol';
import type { Connection } from './connection';
import type { MessageCipher } from './cipher';

export type Errand = 'send' | 'retract';

/** What must reach the server, however often the connection breaks. The server knows by the id what it has already. */
export interface Item<Name extends Errand = Errand> {
  name: Name;
  messageId: string;
  prepare(cipher: MessageCipher): RequestOf<Name> | Promise<RequestOf<Name>>;
  /** Called once; without an answer when the server refused or the person signed out first. */
  settle(answer?: AnswerOf<Name>): void;
}

/** Sends messages and recalls in the order in which they came, and again after a reconnect until each is answered. */
export class Outbox {
  readonly #items = new Map<string, Item>();
  /** On their way to the server, whose answer decides. */
  readonly #asked = new Set<Item>();
  /** Those of them that go no second time. */
  readonly #dropped = new Set<Item>();
  #connection?: Connection;
  #cipher?: MessageCipher;
  #previous: Promise<void> = Promise.resolve();

  /** `asked` hears of each that goes to the server, every time. */
  constructor(private readonly asked?: (errand: Errand, messageId: string) => void) {}

  /** The same errand for the same message is taken once while it waits. */
  add<Name extends Errand>(item: Item<Name>): void {
    const key = keyOf(item);
    const waiting = this.#items.get(key);
    if (waiting && !this.#dropped.delete(waiting)) return;
    this.#items.set(key, item as Item);
    this.#queue(key, item as Item);
  }

  /** Nobody waits for it any more: unless it is on its way already, it is never sent, and nothing settles it. */
  drop(errand: Pick<Item, 'name' | 'messageId'>): void {
    const key = keyOf(errand);
    const item = this.#items.get(key);
    if (item && this.#asked.has(item)) this.#dropped.add(item);
    else this.#items.delete(key);
  }

  connect(connection: Connection, cipher: MessageCipher): void {
    this.#connection = connection;
    this.#cipher = cipher;
    this.#previous = Promise.resolve();
    for (const item of this.#dropped) this.#items.delete(keyOf(item));
    this.#asked.clear();
    this.#dropped.clear();
    for (const [key, item] of this.#items) this.#queue(key, item);
  }

  /** Nothing more is sent. */
  end(): void {
    const items = [...this.#items.values()];
    this.#items.clear();
    this.#connection = undefined;
    for (const item of items) item.settle();
  }

  #queue(key: string, item: Item): void {
    const connection = this.#connection;
    const cipher = this.#cipher;
    if (!connection || !cipher) return;
    const isWaiting = () => connection.isOpen && this.#items.get(key) === item;
    const settle = (answer?: AnswerOf<Errand>) => {
      if (this.#items.get(key) !== item) return;
      this.#items.delete(key);
      this.#asked.delete(item);
      this.#dropped.delete(item);
      item.settle(answer as AnswerOf<'send'> & AnswerOf<'retract'>);
    };
    // A lost connection leaves the item for the next one.
    const failed = (error: unknown) => {
      if (connection.isOpen || error instanceof Refusal) settle();
    };
    // Each chat's first key takes its time: those of several chats come together.
    const prepared = (async () => item.prepare(cipher))();
    prepared.catch(() => undefined);
    this.#previous = this.#previous.then(async () => {
      if (!isWaiting()) return;
      try {
        const request = await prepared;
        if (!isWaiting()) return;
        this.#asked.add(item);
        this.asked?.(item.name, item.messageId);
        // Not awaited: the next one follows at once.
        connection.request(item.name, request).then(settle, failed);
      } catch (error) {
        failed(error);
      }
    });
  }
}

const keyOf = ({ name, messageId }: Pick<Item, 'name' | 'messageId'>) => `${name} ${messageId}`;
