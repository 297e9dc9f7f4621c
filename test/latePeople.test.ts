import { expect, test } from 'vitest';
import { testClient } from '../service/testing';
import { openChat, press, startWith, typed } from './support/chat';
import type { Client } from './support/client';
import { clickOn } from './support/clickOn';
import { eventually, reads } from './support/waiting';
import { World } from './support/world';

const world = new World({ far: 400 });

/** The next answer of the social network takes its time. */
const isLate = (operation: string) => world.service.control.fault({ path: `/sns/SNS/client/${operation}`, delay: 1500, times: 1 });

const isOpen = ({ main }: Client, name: string) =>
  eventually(async () => expect(await main.$eval('.chat-header h2', ({ textContent }) => textContent)).toBe(name));

/** From the list, by mouse. */
async function goTo(client: Client, name: string): Promise<void> {
  await clickOn(client.main, `.conversation-name ::-p-text(${name})`);
  await isOpen(client, name);
}

/** The drawer lies over the other end of the box. */
const goOn = async (client: Client) => (await client.see('textbox', 'Write something')).click({ offset: { x: 20, y: 10 } });
const drafted = ({ main }: Client) => main.$eval('.chat-input [role="textbox"]', ({ textContent }) => textContent);

/** Whoever has opened the list goes on typing, and the name's Enter ends it. */
async function makeGroup(client: Client, name: string): Promise<void> {
  const { keyboard } = client.main;
  await press(client, 'button', 'Create group');
  await client.main.waitForSelector('.people-picker input:focus');
  await keyboard.type('Mei');
  await keyboard.press('Enter');
  await press(client, 'checkbox', 'Mei Rivers');
  await client.click('textbox', 'Chat name (optional)');
  await keyboard.type(name);
  await keyboard.press('Enter');
}

test('whoever writes on before an answer is here writes to whom they mean', async () => {
  const { address, control } = world.service;
  await testClient(address).create('kofi', 'Kofi Lane');
  const lena = await startWith(world, 'lena');
  const { keyboard } = lena.main;
  await openChat(lena, 'Mei Rivers');
  await openChat(lena, 'Omar Fields');

  isLate('IGroup/createGroup');
  await makeGroup(lena, 'Surprise');
  await lena.closeDialog();
  await goOn(lena);
  await keyboard.type('Are you free on');
  await lena.main.waitForSelector('.conversation-name ::-p-text(Surprise)');
  await keyboard.type(' Sunday?');
  expect(await typed(lena)).toBe('Are you free on Sunday?');
  await isOpen(lena, 'Omar Fields');

  await goTo(lena, 'Surprise');
  await press(lena, 'button', 'Group settings');
  await press(lena, 'button', 'Surprise');
  await keyboard.type(' pa');
  await keyboard.press('Enter');
  await lena.main.waitForFunction(() => document.activeElement?.matches('.pop-right :not(input)'));
  // Whoever types on is in no field.
  await keyboard.type(' on Friday');
  await keyboard.press('Enter');
  await press(lena, 'button', 'Surprise pa');
  await keyboard.type('rty');
  isLate('IGroup/updateGroupInfo');
  await keyboard.press('Enter');
  await goOn(lena);
  await keyboard.type('Omar knows');
  await isOpen(lena, 'Surprise party');
  await keyboard.type(' nothing');
  expect(await typed(lena)).toBe('Omar knows nothing');

  const [, groupId] = /groupchat\/(\d+)/.exec(lena.main.url())!;
  // From another country nobody comes in without the manager's yes.
  control.accounts.move('kofi', 'BR');
  control.sns.joinGroup('kofi', groupId!);
  await clickOn(lena.main, '.conversation-name ::-p-text(Group assistant)');
  await (await lena.main.waitForSelector('.request-list li'))!.click({ button: 'right' });
  isLate('IGroup/delGrpNotifyList');
  await press(lena, 'menuitem', 'Delete');
  await goTo(lena, 'Surprise party');
  await keyboard.type(' about it', { delay: 200 });
  expect(await typed(lena)).toBe('Omar knows nothing about it');

  // Nobody writes while a chat goes. In the next one the box is the person's to choose.
  isLate('IGroup/transferGroup');
  await press(lena, 'button', 'Group settings');
  await press(lena, 'button', 'LEAVE GROUP');
  await press(lena, 'button', 'OK');
  await keyboard.type('Bye');
  await reads(lena.main, 'Left group successfully.');
  await isOpen(lena, 'Omar Fields');
  await keyboard.type('Bye');
  expect(await drafted(lena)).toBe('Are you free on Sunday?');

  isLate('IFriend/delFriend');
  await press(lena, 'button', 'Omar Fields');
  await press(lena, 'button', 'Delete contact');
  await press(lena, 'button', 'OK');
  await keyboard.type('Bye');
  await isOpen(lena, 'Mei Rivers');
  await keyboard.type('Bye');
  expect(await drafted(lena)).toBe('');
});

test('the drawer beside a chat neither comes after whoever has left it nor takes the cursor by itself', async () => {
  const lena = await startWith(world, 'lena');
  const { keyboard } = lena.main;
  await openChat(lena, 'Omar Fields');
  await makeGroup(lena, 'Hike');
  await isOpen(lena, 'Hike');
  await press(lena, 'button', 'Group settings');
  await lena.click('button', 'Group notice');
  const notice = '.group-notice textarea';
  await (await lena.main.waitForSelector(notice))!.type('Bring boots');
  const isLateAt = (method: string) => world.service.control.fault({ path: '/', method, delay: 1500, times: 1 });
  isLateAt('client.createGroupTodo');
  // Not before she could have read the one that there may be.
  await clickOn(lena.main, '.group-notice button:enabled');
  const search = await lena.see('textbox', 'Search');
  await search.type('Hi');
  await lena.main.waitForSelector(notice, { hidden: true });
  await keyboard.type('ke');
  expect(await search.evaluate((field) => (field as HTMLInputElement).value)).toBe('Hike');

  const change = async (text: string) => {
    await lena.click('button', 'Group notice');
    await lena.main.waitForFunction((selector) => document.querySelector<HTMLTextAreaElement>(selector)?.value, {}, notice);
    await keyboard.type(text);
    isLateAt('client.updateGroupTodo');
  };
  await press(lena, 'button', 'Group settings');
  await change(' and gloves');
  await clickOn(lena.main, '.pop-right header button');
  await goOn(lena);
  await keyboard.type('Who has');
  await lena.main.waitForSelector(notice, { hidden: true });
  await keyboard.type(' a map?');
  expect(await typed(lena)).toBe('Who has a map?');
  await keyboard.press('Enter');

  await change(' and hats');
  await lena.click('button', 'Group settings');
  await search.click({ count: 3 });
  await keyboard.press('Delete');
  await goTo(lena, 'Omar Fields');
  // For longer than the answer takes.
  await keyboard.type('Are you coming along?', { delay: 100 });
  expect(await typed(lena)).toBe('Are you coming along?');

  await goTo(lena, 'Hike');
  await press(lena, 'button', 'Group settings');
  await goOn(lena);
  await keyboard.type('It is');
  const restart = await world.stopService();
  await reads(lena.main, 'Network error. Check your network settings.');
  await keyboard.type(' going to');
  await restart();
  await lena.see('heading', 'Group settings');
  await keyboard.type(' rain');
  expect(await typed(lena)).toBe('It is going to rain');
});
