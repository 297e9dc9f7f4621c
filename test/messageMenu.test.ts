/*
 * Checks what the menu of a message offers and does, for its sender and for its receiver. Lena
 * reaches the service through a network that can be slowed down, Omar directly, so her recall can
 * be held up while she types. One chat of three texts is used up step by step: the third is
 * recalled for both, the first is deleted for Omar alone, and each step counts on what the one
 * before has left.
 */
import { expect, test } from 'vitest';
import { openChat, read, startWith, typed, write } from './support/chat';
import type { Client } from './support/client';
import { eventually } from './support/waiting';
import { World } from './support/world';

const world = new World();

/** By the keyboard alone: the newest message is the first one above. */
async function openMenu({ main }: Client, back = 1): Promise<void> {
  const { keyboard } = main;
  await main.focus('[role="log"]');
  // One step up reaches the newest message, two steps the one before it.
  for (let step = 0; step < back; step++) await keyboard.press('ArrowUp');
  await keyboard.down('Shift');
  // Shift and F10 together are the keyboard's way to open a context menu.
  await keyboard.press('F10');
  await keyboard.up('Shift');
}

/**
 * Items that are in the page but not shown are left out.
 */
const menu = ({ main }: Client) =>
  main.$$eval('[role="menuitem"]', (items) => items.filter((item) => item.checkVisibility()).map((item) => item.textContent.trim()));

const tips = ({ main }: Client) => main.$$eval('[role="log"] p.time-line', (lines) => lines.map((line) => line.textContent.trim()));

test('a message is copied, taken back on both sides, and deleted on one', async () => {
  const network = await world.openNetwork();
  const [lena, omar] = await Promise.all([startWith(world, 'lena', { service: network.address }), startWith(world, 'omar')]);
  await openChat(lena, 'Omar Fields');
  await openChat(omar, 'Lena Brook');
  for (const text of ['first', 'second', 'third']) await write(lena, text);
  await eventually(async () => expect(await read(omar)).toEqual(['first', 'second', 'third']));

  await openMenu(omar);
  await eventually(async () => expect(await menu(omar)).toEqual(['Copy', 'Forward', 'Delete']));
  // Bubbles come oldest first, so the third one is "third". It is Lena's own, which is why her
  // menu has Recall and Omar's has not.
  const [, , bubble] = await lena.main.$$('.message-bubble');
  await bubble!.click({ button: 'right' });
  await eventually(async () => expect(await menu(lena)).toEqual(['Copy', 'Forward', 'Recall', 'Delete']));
  // The second of delay leaves time to type before the recall is answered; what was typed must
  // survive that answer.
  network.delay = 1000;
  await lena.click('menuitem', 'Recall');
  await (await lena.see('textbox', 'Write something')).click();
  await lena.main.keyboard.type('3rd');
  await eventually(async () => expect((await tips(lena)).at(-1)).toMatch('You recalled a message'));
  expect(await typed(lena)).toBe('3rd');
  network.delay = 0;
  // Whoever closes a dialog after a look goes on behind their own words.
  await (await lena.main.$('.message-bubble'))!.click({ button: 'right' });
  await lena.click('menuitem', 'Forward');
  // Escape has to reach the dialog, so its field must have the focus first.
  await lena.main.waitForSelector('.people-picker input:focus');
  await lena.main.keyboard.press('Escape');
  await eventually(async () => expect(await typed(lena)).toBe('3rd'));
  // No click comes before this: the focus and the caret must be back behind "3rd" by themselves.
  await lena.main.keyboard.type(' and last');
  expect(await typed(lena)).toBe('3rd and last');
  // Nothing changes under the hand of who has the menu open.
  const row = await omar.main.waitForSelector('::-p-text(Lena Brook recalled a message)');
  // The notice was found outside the chat's log, so the news has reached Omar's client while the
  // log below still shows all three texts.
  expect(await row!.evaluate((line) => line.closest('[role="log"]'))).toBeNull();
  expect(await read(omar)).toEqual(['first', 'second', 'third']);
  await omar.main.keyboard.press('Escape');
  await eventually(async () => expect((await tips(omar)).at(-1)).toBe('Lena Brook recalled a message'));
  expect(await read(omar)).toEqual(['first', 'second']);

  // Who has marked a word wants that word.
  await (await omar.main.waitForSelector('::-p-text(first)'))!.click({ count: 2 });
  await (await omar.main.waitForSelector('::-p-text(first)'))!.click({ button: 'right' });
  await eventually(async () => expect(await menu(omar)).toEqual(['Copy']));
  await omar.click('menuitem', 'Copy');
  await eventually(async () => expect(await omar.main.evaluate(() => navigator.clipboard.readText())).toBe('first'));

  // After the recall the newest message is "second". Enter takes the first item of the menu, Copy.
  await openMenu(omar);
  await omar.main.keyboard.press('Enter');
  await eventually(async () => expect(await omar.main.evaluate(() => navigator.clipboard.readText())).toBe('second'));
  await openMenu(omar, 2);
  // From the first item the arrow goes round to the last, which is Delete.
  await omar.main.keyboard.press('ArrowUp');
  await omar.main.keyboard.press('Enter');
  await omar.click('button', 'DELETE');
  await eventually(async () => expect(await read(omar)).toEqual(['second']));
  // Deleting took the text from Omar's side only.
  expect(await read(lena)).toEqual(['first', 'second']);
});
