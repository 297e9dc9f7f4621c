import { describe, expect, it } from 'vitest';
import { clientApiWorld } from '@/common/login/testing';
import { MAIN_EVENTS, RENDERER_EVENTS } from '@/common/messages';
import type { Messages } from '@/platform/runtime/main/types';
import type { Application } from '../application';
import { installReLogin } from './reLogin';

/** Windows that send messages, and what the main window is told. */
function windows() {
  const { account } = clientApiWorld();
  account.setAccountInfo({ sessionId: 'session' });
  const handlers = new Map<string, (sender: { window: unknown }) => unknown>();
  const add = ({ name }: { name: string }, handler: never) => void handlers.set(name, handler);
  const told: string[] = [];
  const shown: unknown[] = [];
  installReLogin({
    runtime: { messages: { on: add, answer: add } as unknown as Messages },
    mainWindow: { page: { send: ({ name }: { name: string }) => told.push(name) } },
  } as unknown as Application);
  const open = () => {
    const closed = new Set<() => void>();
    const window = {
      show: () => shown.push(window),
      once: (_event: string, listener: () => void) => {
        closed.add(listener);
        return () => void closed.delete(listener);
      },
    };
    return {
      mayAsk: () => handlers.get(MAIN_EVENTS.MAY_ASK_TO_RELOGIN.name)!({ window }),
      confirm: () => handlers.get(MAIN_EVENTS.RELOGIN_CONFIRMED.name)!({ window }),
      close: () => closed.forEach((listener) => listener()),
    };
  };
  return { account, told, shown, first: open(), second: open() };
}

describe('a session that has ended', () => {
  it('is told by one window at a time, and leads the main window to the sign-in', () => {
    const { told, shown, first, second } = windows();
    expect([first.mayAsk(), second.mayAsk(), first.mayAsk()]).toEqual([true, false, true]);
    expect(shown).toHaveLength(1);
    second.confirm();
    expect(told).toEqual([]);
    first.confirm();
    expect(told).toEqual([RENDERER_EVENTS.RELOGIN.name]);
    expect(second.mayAsk()).toBe(true);
    second.close();
    expect(told).toHaveLength(2);
  });

  it('is no matter any more once somebody has signed in again', () => {
    const { account, told, first } = windows();
    first.mayAsk();
    account.setAccountInfo({ sessionId: 'new' });
    first.confirm();
    expect(told).toEqual([]);
  });
});
