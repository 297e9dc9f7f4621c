/*
 * Runs a controller and several windows in one process, and checks what passes between them:
 * service calls and events, stores, the account and log lines. `startController` and `openWindow`
 * load fresh modules each time, so that each plays a process with its own state, and a
 * `MemoryLine` carries their messages. Each test gets a new folder, line and event target, and
 * starts the controller before it opens windows. Messages arrive later, so a test waits with
 * `settled` before it looks at another process.
 */
import { existsSync, mkdtempSync, readFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ACCOUNT, type Account } from '@/framework/common/account';
import { EventEmitter, type ServiceEvent } from '@/framework/common/events';
import { LOG_LINES } from '@/framework/common/logger';
import { serviceKey } from '@/framework/common/service';
import { MemoryLine, settled } from '../testing';

let userData: string;
let line: MemoryLine;
/**
 * The `flush` of the controller started last. The clean-up calls it, so each test has to start a
 * controller.
 */
let end: () => Promise<void>;
let pageEvents: EventTarget;

/** Every process has modules of its own. */
async function startController() {
  vi.resetModules();
  const main = await import('@/framework/main');
  const { keepKeyIn, tranDecrypt } = await import('@/framework/main/cipher');
  main.startFramework(userData);
  end = main.flush;
  keepKeyIn(userData);
  main.initMainStorage();
  main.initMain();
  main.connectPages(line.messages);
  return { ...main, tranDecrypt };
}

async function openWindow(id: number, handed?: Record<string, unknown>, kind?: string) {
  // Processes started earlier keep the modules they hold; only the imports from here on get new
  // ones.
  vi.resetModules();
  const renderer = await import('@/framework/renderer');
  const page = line.open(id, handed, kind);
  // Precedes the two steps below, whose service calls need the connected client.
  renderer.startFramework(page);
  await Promise.all([renderer.initRendererStorage(page), renderer.initRenderer(page)]);
  // A window of kind `im` has no account; there this is undefined in spite of the cast.
  return { ...renderer, account: renderer.injector.get(ACCOUNT) as Account };
}

beforeEach(() => {
  userData = mkdtempSync(join(tmpdir(), 'orvane-framework-'));
  line = new MemoryLine();
  pageEvents = new EventTarget();
  // Bound, because the pages call it as a plain function, without an object before it.
  vi.stubGlobal('addEventListener', pageEvents.addEventListener.bind(pageEvents));
});

afterEach(async () => {
  // The order matters: the pages send their last log lines, these arrive, the controller writes
  // them, and only then does the folder go. It also clears the timers of the pages' logs, which
  // would otherwise outlive the test.
  pageEvents.dispatchEvent(new Event('pagehide'));
  await settled();
  await end();
  vi.unstubAllGlobals();
  // The installation's key may still be on its way into the folder.
  await rm(userData, { recursive: true, maxRetries: 5 });
});

interface Counter {
  /** Answers when `release` is called with the same name. */
  wait(name: string): Promise<string>;
  release(name: string): void;
  list(length?: number): number[];
  nothing(): void;
  fail(): void;
  readonly onCount: ServiceEvent<[count: number, text: string]>;
  readonly onOther: ServiceEvent;
}
/**
 * Names the kinds of window that may use each member. Only `list` is open to `im` as well.
 */
const COUNTER = serviceKey<Counter>('counter', {
  wait: ['main'],
  release: ['main'],
  list: ['main', 'im'],
  nothing: ['main'],
  fail: ['main'],
  onCount: ['main'],
  onOther: ['main'],
});

class CounterService implements Counter {
  readonly onCount: ServiceEvent<[number, string]> = new EventEmitter<'event'>();
  readonly onOther: ServiceEvent = new EventEmitter<'event'>();
  /**
   * Private to TypeScript alone: a page can still ask for a member called `waiting`, and one of
   * the tests does.
   */
  private readonly waiting = new Map<string, (name: string) => void>();

  wait(name: string) {
    // A second call with the same name would replace the first resolver, and the first call would
    // never end.
    return new Promise<string>((resolve) => this.waiting.set(name, resolve));
  }
  release(name: string) {
    // A name that nobody waits for is ignored.
    this.waiting.get(name)?.(name);
  }
  list(length = 2) {
    return [1, 2, 3].slice(0, length);
  }
  nothing() {}
  fail() {
    throw Object.assign(new Error('It went wrong'), { code: 'E_WRONG' });
  }
}

describe('a service', () => {
  it('answers calls of one method in any order, each to its own caller', async () => {
    const { server } = await startController();
    server.registerService(COUNTER, new CounterService());
    const counter = (await openWindow(1)).client.getService(COUNTER);
    const order: string[] = [];
    const calls = ['first', 'second'].map(async (name) => {
      // An answer comes wrapped in an array, hence the brackets.
      const [answer] = await counter.wait(name);
      order.push(answer);
      return answer;
    });
    await counter.release('second');
    // Lets the answer to `second` arrive before `first` is released, so that `order` shows the
    // order of the releases.
    await settled();
    await counter.release('first');
    expect(await Promise.all(calls)).toEqual(['first', 'second']);
    expect(order).toEqual(['second', 'first']);
    // JSON turns `undefined` in an array into null, and `slice(0, null)` would give an empty list.
    // The answer [1, 2] shows that the default length of 2 was used.
    expect(await counter.list(undefined)).toEqual([1, 2]);
    // A method without a result still answers with an array of one entry.
    expect(await counter.nothing()).toHaveLength(1);
  });

  it('ends every call that it can not answer', async () => {
    const { server, flush } = await startController();
    server.registerService(COUNTER, new CounterService());
    const { client } = await openWindow(1);
    await expect(client.getService(COUNTER).fail()).rejects.toMatchObject({ message: 'It went wrong', code: 'E_WRONG' });
    await expect(client.getService<Counter>('nobody').list()).rejects.toThrow();
    // The looser type allows names that `Counter` doesn't have.
    const members = client.getService<Record<string, () => void>>('counter');
    // In turn a name that exists nowhere, a private field, and two members that every object
    // inherits.
    for (const name of ['unknown', 'waiting', 'constructor', '__defineGetter__']) {
      await expect(members[name]?.()).rejects.toMatchObject({ code: 'REFUSED' });
    }
    // Goes past the client, which would have sent the arguments as an array.
    await expect(line.open(1).ask({ name: 'counter' }, 'text')).rejects.toThrow('The request is not an array');
    // The log has to be on disk before it is read.
    await flush();
    expect(readFileSync(join(userData, 'logs', 'main.log'), 'utf8')).toContain('counter.fail failed: Error: It went wrong');
  });

  it('refuses windows whatever its key does not give to their kind', async () => {
    const { server } = await startController();
    const service = new CounterService();
    server.registerService(COUNTER, service);
    // A list in place of a map opens all the service's own methods to these kinds. The key after
    // it names no kind, and windows of kind `im` are refused.
    server.registerService(serviceKey<{ read(): string }>('whole', ['im']), { read: () => 'read' });
    server.registerService(serviceKey<{ read(): string }>('inner'), { read: () => 'read' });
    const { client, configStore, injector } = await openWindow(1, {}, 'im');
    const refused = { code: 'REFUSED' };
    const counter = client.getService(COUNTER);
    expect(await counter.list()).toEqual([1, 2]);
    await expect(counter.release('first')).rejects.toMatchObject(refused);
    const heard = vi.fn();
    counter.onCount(heard);
    // Gives the subscription time to arrive; without the wait the silence below would prove
    // nothing.
    await settled();
    service.onCount.emit('event', 1, 'one');
    await settled();
    expect(heard).not.toHaveBeenCalled();

    const of = (name: string) => client.getService<Record<string, () => void>>(name);
    expect(await of('whole').read?.()).toEqual(['read']);
    // `toString` is inherited from `Object.prototype`, so even a service that is open as a whole
    // doesn't offer it.
    await expect(of('whole').toString?.()).rejects.toMatchObject(refused);
    await expect(of('inner').read?.()).rejects.toMatchObject(refused);

    // The picture viewer: it reads the settings, and nothing else of the person's.
    expect(configStore().getItem('my.autoUpdate')).toBe(true);
    expect(injector.get(ACCOUNT)).toBeUndefined();
    await expect(of('orvane-account').getAccountInfo?.()).rejects.toMatchObject(refused);
    await expect(of('state-store').setStore?.()).rejects.toMatchObject(refused);
    await expect(of('state-store').setItem?.()).rejects.toMatchObject(refused);
  });

  it('tells each handler once, however often it or its window subscribed, and no other event', async () => {
    const { server } = await startController();
    const service = new CounterService();
    server.registerService(COUNTER, service);
    const { client } = await openWindow(1);
    const [first, second, other] = [vi.fn(), vi.fn(), vi.fn()];
    // `first` subscribes twice but must be told once.
    for (const handler of [first, second, first]) client.getService(COUNTER).onCount(handler);
    client.getService(COUNTER).onOther(other);
    await settled();
    service.onCount.emit('event', 1, 'one');
    await settled();
    expect(first.mock.calls).toEqual([[1, 'one']]);
    expect(second.mock.calls).toEqual([[1, 'one']]);
    expect(other).not.toHaveBeenCalled();
  });

  it('tells the other windows when one has gone', async () => {
    const { server } = await startController();
    const service = new CounterService();
    server.registerService(COUNTER, service);
    const handlers = [vi.fn(), vi.fn(), vi.fn()];
    for (const [index, handler] of handlers.entries()) {
      (await openWindow(index + 1)).client.getService(COUNTER).onCount(handler);
    }
    await settled();
    // Window 1 vanishes without an event, so sending to it throws; window 2 reports that it has
    // closed. Neither may keep the event from window 3.
    line.lose(1);
    line.close(2);
    service.onCount.emit('event', 1, 'one');
    await settled();
    expect(handlers.map((handler) => handler.mock.calls.length)).toEqual([0, 0, 1]);
  });
});

describe('the stores', () => {
  it('bring a change of one window to all others once, and to the next start if it is persisted', async () => {
    const main = await startController();
    const [one, two] = [await openWindow(1), await openWindow(2)];
    const notices = vi.fn();
    two.client.getService<{ onMainStoreUpdated: ServiceEvent<unknown[]> }>('config-store').onMainStoreUpdated(notices);
    one.configStore().setItem('my.locale', 'fr_FR', true);
    one.configStore().setItem('my.userCountryCode', 'FR', false);
    // Read before any message has arrived: a window sees its own change at once.
    expect(one.configStore().getItem('my.locale')).toBe('fr_FR');
    await settled();
    // The last value is the id of the window that made the change. By it a window tells its own
    // changes from those of others.
    expect(notices.mock.calls).toEqual([
      ['my.locale', 'fr_FR', 1],
      ['my.userCountryCode', 'FR', 1],
    ]);
    for (const process of [main, one, two]) {
      expect(process.configStore().getItem('my.locale')).toBe('fr_FR');
      expect(process.configStore().getItem('my.autoUpdate')).toBe(true);
      expect(process.stateStore().getStore()).toEqual({});
    }
    await main.flush();
    // Only what was set with `persist` is written: neither the country code nor the default of
    // `my.autoUpdate` is in the file.
    expect(readFileSync(join(userData, 'config.json'), 'utf8')).toBe('{"my":{"locale":"fr_FR"}}');
    // The next start shares only the folder with the first, so what it knows must come from the
    // disk.
    line = new MemoryLine();
    const next = await startController();
    expect(next.configStore().getItem('my.locale')).toBe('fr_FR');
    expect(next.configStore().getItem('my.userCountryCode')).toBeUndefined();
  });

  it('agree in every process when two windows change one value at the same time', async () => {
    const main = await startController();
    const [one, two] = [await openWindow(1), await openWindow(2)];
    one.configStore().setItem('my.locale', 'fr_FR', false);
    two.configStore().setItem('my.locale', 'de_DE', false);
    await settled();
    const values = [main, one, two].map((process) => process.configStore().getItem('my.locale'));
    // The controller takes `fr_FR` first and `de_DE` second. Window 2 shows `de_DE`, is told of
    // `fr_FR`, and lays its own unconfirmed `de_DE` over it again; window 1 simply takes the later
    // `de_DE`.
    expect(values).toEqual(['de_DE', 'de_DE', 'de_DE']);
  });

  it('start from what was handed over, and lose no change made since', async () => {
    const main = await startController();
    main.configStore().setItem('my.locale', 'fr_FR', false);
    // The trip through JSON fixes the record as it is now, so the change below can't slip into it.
    const handed = JSON.parse(JSON.stringify(main.handOver('main'))) as Record<string, unknown>;
    // Missing from what is handed over; the window can learn it only from the record it fetches
    // itself.
    main.configStore().setItem('my.userCountryCode', 'FR', false);
    const page = await openWindow(1, handed);
    expect(page.configStore().getItem('my.locale')).toBe('fr_FR');
    // The fetched record may still be on its way here, and must not undo this change when it
    // replaces the one handed over.
    page.configStore().setItem('my.autoUpdate', false, false);
    main.configStore().setItem('my.automaticStartup', true, false);
    await settled();
    expect(page.configStore().getStore()).toEqual(main.configStore().getStore());
    expect(main.configStore().getStore()).toMatchObject({
      my: { locale: 'fr_FR', userCountryCode: 'FR', autoUpdate: false, automaticStartup: true },
    });
  });
});

it('the account is the same in the controller, in open windows and in those opened later', async () => {
  const main = await startController();
  const [one, two] = [await openWindow(1), await openWindow(2)];
  one.account.setAccountInfo({ accessToken: 'a', sessionId: 's', userInfo: { userId: 'u' } });
  one.account.setAT({ accessToken: '', sessionId: '', sid: 9 });
  // Sent last, so its values win in every process, while `userInfo` from the first window stays.
  two.account.setAT({ accessToken: 'b', sessionId: 't', sid: 5 });
  await settled();
  const later = await openWindow(3, main.handOver('main'));
  for (const { account } of [one, two, later]) {
    expect(account.getAT()).toEqual({ accessToken: 'b', sessionId: 't', sid: 5 });
    expect(account.getAccountInfo().userInfo).toEqual({ userId: 'u' });
  }
  // The next start signs in with the last session.
  const session = await vi.waitUntil(() => main.stateStore().getItem('account.orvane-account-session'));
  // The stored session is encrypted. Its id is `t`, from the second window's token, and no longer
  // the `s` of the sign-in.
  expect(await Promise.all([session.userId, session.sessionId].map((text) => main.tranDecrypt(text)))).toEqual(['u', 't']);
});

it('a token that is renewed only after the sign-out is dropped everywhere', async () => {
  const main = await startController();
  const [one, two] = [await openWindow(1), await openWindow(2)];
  one.account.setAccountInfo({ accessToken: 'a', sessionId: 's', userInfo: { userId: 'u' } });
  await settled();
  one.account.setAccountInfo({ accessToken: '', sessionId: '', userInfo: {} });
  // This window hasn't heard of the sign-out yet, and its token reaches the controller after it.
  two.account.setAT({ accessToken: 'late', sessionId: 's', sid: 5 });
  await settled();
  for (const { account } of [one, two, await openWindow(3, main.handOver('main'))]) {
    expect(account.getAT()).toMatchObject({ accessToken: '', sessionId: '' });
  }
});

it('the lines of a page reach the log files when the page goes, and no other file', async () => {
  const main = await startController();
  const page = await openWindow(1);
  // The brackets in the scope must reach the log unchanged, and the token must be masked as `***`.
  page.log.get('classroom').scope('renderer) (lesson').warn('A lesson began', { students: 3, accessToken: 'abc' });
  pageEvents.dispatchEvent(new Event('pagehide'));
  // Sent past the page's own logger, with a file name that leads out of the `logs` folder.
  line.open(2).send(LOG_LINES, [{ file: '../outside', text: 'text', limits: { maxSize: 1000, backups: 1 } }]);
  await settled();
  await main.flush();
  expect(existsSync(join(userData, 'outside.log'))).toBe(false);
  expect(readFileSync(join(userData, 'logs', 'classroom.log'), 'utf8')).toMatch(
    /^\[\d{4}-\d\d-\d\d \d\d:\d\d:\d\d\.\d{3}\]\[warn\]\[renderer\) \(lesson\] > A lesson began {"students":3,"accessToken":"\*\*\*"}\n$/,
  );
});
