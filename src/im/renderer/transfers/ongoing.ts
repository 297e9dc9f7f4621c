import { shallowReactive, watch } from 'vue';
import type { Session } from '../session';
import type { ChatMessage } from '../store/messageWindow';

/** A file on its way, or waiting for its turn. */
export interface OngoingTransfer {
  way: 'up' | 'down';
  percent: number;
  chatId: string;
}

/** The person has ended it, or the message was taken back. */
export class Cancelled extends Error {}

/** The transfers that have begun and not ended, by their messages. */
export class Ongoing {
  readonly all = shallowReactive(new Map<string, OngoingTransfer>());
  readonly #cancelled = new Set<string>();

  /** False when the message's file is on its way already. */
  begin({ msg_id, user_id }: Pick<ChatMessage, 'msg_id' | 'user_id'>, way: OngoingTransfer['way']): boolean {
    const id = msg_id!;
    if (this.all.has(id)) return false;
    this.#cancelled.delete(id);
    this.all.set(id, { way, percent: 0, chatId: user_id! });
    return true;
  }

  end(id: string): void {
    this.all.delete(id);
  }

  /** Waits for the message's file, if it is on its way. */
  async ended(id: string): Promise<void> {
    if (this.all.has(id)) await new Promise((resolve) => watch(() => this.all.has(id), resolve, { once: true }));
  }

  noteProgress(id: string, percent: number): void {
    const transfer = this.all.get(id);
    if (transfer) this.all.set(id, { ...transfer, percent });
  }

  cancel(id: string): void {
    if (this.all.has(id)) this.#cancelled.add(id);
  }

  isCancelled(id: string): boolean {
    return this.#cancelled.has(id);
  }

  /** Does the controller's part of a transfer, which ends with the session or when it is cancelled. */
  async carry<T>({ over, transfers }: Session, id: string, work: () => Promise<T>): Promise<T> {
    const check = () => {
      over.throwIfAborted();
      if (this.isCancelled(id)) throw new Cancelled();
    };
    const cancel = () => void transfers.cancel(id);
    check();
    over.addEventListener('abort', cancel);
    try {
      const answer = await work();
      check();
      return answer;
    } catch (error) {
      check();
      throw error;
    } finally {
      over.removeEventListener('abort', cancel);
    }
  }

  clear(): void {
    this.all.clear();
    this.#cancelled.clear();
  }
}
