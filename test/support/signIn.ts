import { READY_MADE_PASSWORD } from '../../service/record';
import type { Client } from './client';

/** On the provider's page, which shows in the window. */
export async function signIn(client: Client, account: string): Promise<void> {
  const page = await client.main.waitForFrame((frame) => frame.url().includes('/account/sign-in'));
  await (await client.see('textbox', 'Account', page)).type(account);
  await (await client.see('textbox', 'Password', page)).type(READY_MADE_PASSWORD);
  await client.click('button', 'Sign in', page);
}

/** The way in on a new device. */
export async function enter(client: Client, account: string): Promise<void> {
  await client.click('button', 'LOG IN');
  await client.click('button', 'AGREE');
  await signIn(client, account);
}

/** The window shows that this person is signed in, and the first page. */
export async function isIn(client: Client, name: string): Promise<void> {
  await client.see('button', name);
  await client.main.waitForFunction(() => !location.hash.includes('loading'), { timeout: 20_000 });
}

export async function signOut(client: Client, name: string): Promise<void> {
  await client.click('button', name);
  await client.click('button', 'LOG OUT');
  await client.see('button', 'LOG IN');
}
