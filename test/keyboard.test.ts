import { expect, test, vi } from 'vitest';
import { READY_MADE_PASSWORD } from '../service/record';
import type { Client } from './support/client';
import { World } from './support/world';

const world = new World();

const focused = ({ main }: Client) =>
  main.evaluate(() => {
    const element = document.activeElement!;
    // A list and a question pass it on at once.
    if (element.matches('body, [role="list"], [role="dialog"], [role="dialog"] *:not(button)')) return '';
    return element.getAttribute('aria-label') ?? element.getAttribute('title') ?? element.textContent!.trim();
  });

/** The focus is there without anybody's doing. */
const begins = (client: Client, name: string) => vi.waitFor(async () => expect(await focused(client)).toBe(name), 20_000);

/** Goes to something with the Tab key, as far as that leads. */
async function goTo(client: Client, name: string, back = false): Promise<void> {
  const { keyboard } = client.main;
  if (back) await keyboard.down('Shift');
  for (let steps = 0; !(await focused(client)).includes(name); steps++) {
    if (steps === 30) throw new Error(`The Tab key doesn't lead to "${name}", but to "${await focused(client)}".`);
    await keyboard.press('Tab');
  }
  if (back) await keyboard.up('Shift');
}

test('who works by keyboard alone signs in, writes, and deletes a chat only after a question', async () => {
  const client = await world.start();
  const { keyboard } = client.main;
  await begins(client, 'Meetings');
  await goTo(client, 'LOG IN');
  await keyboard.press('Enter');
  await begins(client, 'Welcome to Orvane');
  await goTo(client, 'AGREE');
  await keyboard.press('Enter');
  const provider = await client.main.waitForFrame((frame) => frame.url().includes('/account/sign-in'));
  await provider.waitForSelector('input[name="account"]:focus');
  await begins(client, 'QUANDOR ID');
  await keyboard.type('lena');
  await keyboard.press('Tab');
  await keyboard.type(READY_MADE_PASSWORD);
  await keyboard.press('Enter');

  await begins(client, 'Search');
  await goTo(client, 'Contacts', true);
  await keyboard.press('Enter');
  await begins(client, 'Search');
  await client.see('button', 'Mei Rivers');
  await goTo(client, 'Mei Rivers');
  await keyboard.press('Enter');
  await begins(client, 'Write something');
  await keyboard.type('Hello 👍');
  await keyboard.press('Enter');
  const log = await client.see('log', 'Mei Rivers');
  await vi.waitFor(async () => expect(await log.evaluate((list) => list.textContent)).toMatch(/Lena Brook\s*Hello/), 10_000);
  expect(await log.$$eval('img[alt="👍"]', (pictures) => pictures.length)).toBe(1);

  await goTo(client, 'Hello', true);
  for (const answer of ['CANCEL', 'CANCEL', 'DELETE']) {
    // A question that is answered gives the focus back.
    await vi.waitFor(async () => expect(await focused(client)).toContain('Hello'), 10_000);
    await keyboard.down('Shift');
    await keyboard.press('F10');
    await keyboard.up('Shift');
    await begins(client, 'Delete chat');
    // The key that opens the question doesn't answer it, however long it is held.
    await keyboard.down('Enter');
    await client.main.waitForSelector('text/Chat history with Mei Rivers will also be deleted.');
    await keyboard.down('Enter');
    await keyboard.up('Enter');
    await begins(client, 'CANCEL');
    expect(await client.main.$$eval('.conversation', (rows) => rows.length)).toBe(1);
    await goTo(client, answer);
    await keyboard.press('Enter');
  }
  await vi.waitFor(async () => expect(await client.main.$$eval('.conversation', (rows) => rows.length)).toBe(0), 10_000);
});
