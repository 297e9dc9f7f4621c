import { expect } from 'vitest';
import type { Client, ClientOptions } from './client';
import { enter } from './signIn';
import { eventually } from './waiting';
import type { World } from './world';

/** A client in which somebody has just signed in. */
export async function startWith(world: World, account: string, options?: ClientOptions): Promise<Client> {
  const client = await world.start(undefined, options);
  await enter(client, account);
  await client.see('heading', 'Messages');
  return client;
}

/** By keyboard: something may lie over it. A window that is busy takes no keys. */
export async function press(client: Client, role: string, name: string): Promise<void> {
  const element = await client.see(role, name);
  await client.main.waitForSelector('.el-loading-mask.is-fullscreen', { hidden: true });
  await element.press('Enter');
}

/** Opens the chat with a friend from the contacts, by keyboard. */
export async function openChat(client: Client, name: string): Promise<void> {
  await press(client, 'button', 'Contacts');
  await press(client, 'button', name);
  await client.see('heading', name);
  await eventually(async () => expect(await typed(client)).toBeDefined());
}

/** The box of the open chat has the focus. */
export async function write({ main }: Client, text: string): Promise<void> {
  await main.keyboard.type(text);
  await main.keyboard.press('Enter');
}

/** What stands in the box that has the focus. */
export const typed = ({ main }: Client) =>
  main.evaluate(() => {
    const box = document.activeElement as HTMLElement;
    return box.role === 'textbox' ? box.innerText.trim() : undefined;
  });

/** What the person reads in the open chat now, without the times and tips. */
export const read = ({ main }: Client) =>
  main.$$eval('[role="log"] .message-bubble', (texts) => texts.map((text) => (text as HTMLElement).innerText));
