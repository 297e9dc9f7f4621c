import type { Page } from 'puppeteer-core';
import type { ImsnsStore } from '@/im/renderer/store';
import { enter } from '../test/support/signIn';
import type { Clients } from './clients';

/** Runs in the page, with the store that its views use. */
export function inPage<Args extends unknown[], Result>(
  page: Page,
  work: (store: ImsnsStore, ...args: Args) => Result,
  ...args: Args
): Promise<Awaited<Result>> {
  const store = "document.querySelector('#app').__vue_app__.config.globalProperties.$pinia._s.get('imsns')";
  return page.evaluate(`(${work})(${[store, ...args.map((arg) => JSON.stringify(arg))]})`) as Promise<Awaited<Result>>;
}

/** The main window of somebody who has just signed in, and can write to friends. */
export async function openMessaging(clients: Clients, account: string): Promise<Page> {
  const client = await clients.start(account);
  await enter(client, account);
  await inPage(client.main, isConnected);
  return client.main;
}

async function isConnected(store: ImsnsStore): Promise<void> {
  while (!store.imLoginFlag || !store.contactList.length) await new Promise((resolve) => setTimeout(resolve, 50));
}

export async function heapOf(page: Page): Promise<number> {
  const session = await page.createCDPSession();
  await session.send('HeapProfiler.collectGarbage');
  const { usedSize } = await session.send('Runtime.getHeapUsage');
  await session.detach();
  return usedSize;
}
