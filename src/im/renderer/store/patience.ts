import { watch, type Ref } from 'vue';
import type { Errand } from '@/platform/im/renderer';

/** Milliseconds. */
const PATIENCE = 5000;

/**
 * What the message server has to answer, and how long it has for that. Its time begins when it is asked, or when there is no
 * connection to be had: a connection and a chat's first key may take many seconds where the server is far away.
 */
export function patience(isOffline: Readonly<Ref<boolean>>) {
  const waiting = new Map<string, { giveUp: () => void; timer?: ReturnType<typeof setTimeout> }>();

  function start(key: string): void {
    const each = waiting.get(key);
    if (!each) return;
    clearTimeout(each.timer);
    each.timer = setTimeout(() => {
      waiting.delete(key);
      each.giveUp();
    }, PATIENCE);
  }

  function end(errand: Errand, messageId: string): void {
    const key = `${errand} ${messageId}`;
    clearTimeout(waiting.get(key)?.timer);
    waiting.delete(key);
  }

  watch(
    isOffline,
    () => {
      if (isOffline.value) for (const [key, { timer }] of waiting) if (!timer) start(key);
    },
    { flush: 'sync' },
  );

  return {
    expectAnswer(errand: Errand, messageId: string, giveUp: () => void): void {
      end(errand, messageId);
      waiting.set(`${errand} ${messageId}`, { giveUp });
      if (isOffline.value) start(`${errand} ${messageId}`);
    },
    /** The server is being asked. */
    asked: (errand: Errand, messageId: string) => start(`${errand} ${messageId}`),
    end,
  };
}

export type Patience = ReturnType<typeof patience>;
