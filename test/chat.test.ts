import { join } from 'node:path';
import { expect, test } from 'vitest';
import { testClient } from '../service/testing';
import { openChat, press, read, startWith, typed, write } from './support/chat';
import type { Client } from './support/client';
import { snsClient } from './support/snsClient';
import { eventually } from './support/waiting';
import { World } from './support/world';

const world = new World();

/** Name, time, preview and badge of the first conversation. */
const firstConversation = ({ main }: Client) =>
  main.$eval('[role="listitem"]', (row) => (row as HTMLElement).innerText.split('\n').filter((line) => line.trim()));

/** What the window tells the tray from now on. */
async function hearNotices({ main }: Client): Promise<string[]> {
  const notices: string[] = [];
  const session = await main.createCDPSession();
  await session.send('Network.enable');
  session.on('Network.webSocketFrameSent', ({ response: { payloadData } }) => {
    if (/tray-notice|chat-read/.test(payloadData)) notices.push(payloadData);
  });
  return notices;
}

/** Reads the whole chat from its end to its beginning, as the wheel shows it. */
async function readBack(client: Client): Promise<string[]> {
  const texts: string[] = [];
  const log = await client.see('log', 'Omar Fields');
  await eventually(async () => {
    const shown = await read(client);
    const known = shown.findIndex((text) => text === texts[0]);
    texts.unshift(...(known < 0 ? shown : shown.slice(0, known)));
    await log.evaluate((element) => element.scrollBy(0, -200));
    expect(await log.evaluate((element) => element.scrollTop)).toBe(0);
    expect(texts).toContain('1');
  });
  return texts;
}

test('people write to each other, read back after a restart, and find what they had not sent', async () => {
  const [first, omar] = await Promise.all([startWith(world, 'lena'), startWith(world, 'omar')]);
  const notices = await hearNotices(first);
  // Pressed once more, the button leads to the same page.
  for (let round = 0; round < 2; round++) {
    await press(omar, 'button', 'Contacts');
    await omar.see('button', 'Lena Brook');
  }
  await openChat(omar, 'Lena Brook');
  const texts = Array.from({ length: 44 }, (_, at) => String(at + 1));
  for (const text of texts) await write(omar, text);
  await eventually(async () => expect(await firstConversation(first)).toEqual(['Omar Fields', expect.any(String), '44', '44']));
  await eventually(async () => expect(notices.at(-1)).toContain('Omar Fields'));
  // The tray takes no picture from a server.
  expect(notices.at(-1)).toContain('"data:image/png;base64,');
  const [path] = /\/im\/[\w/]+/.exec(notices.at(-1)!)!;
  await first.see('button', 'Messages 44');

  await (await first.main.waitForSelector('[role="listitem"] button'))!.press('Enter');
  await eventually(async () => expect((await read(first)).at(-1)).toBe('44'));
  // By its path the tray knows the chat of its notice.
  expect(notices.at(-1)).toMatch(new RegExp(`chat-read.*${path}"`));
  await write(first, 'an <b>answer</b>');
  await eventually(async () => expect((await read(omar)).at(-1)).toBe('an <b>answer</b>'));
  await first.see('button', 'Messages');

  // Of a copied page only the text comes along.
  await first.main.evaluate(() => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/html', '<style>b { color: red }</style><b onclick="alert(1)">bold</b><img class="chat__meme" data-index="1" src="x" onerror="alert(1)">');
    document.activeElement!.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  });
  expect(await first.main.evaluate(() => document.activeElement!.innerHTML)).toBe(
    'bold<img class="chat__meme" data-index="1" alt="😆" src="static/emotion/1.png">',
  );
  await first.main.keyboard.type(' half a thought');
  await openChat(first, 'Mei Rivers');
  expect(await typed(first)).toBe('');
  await openChat(first, 'Omar Fields');
  await eventually(async () => expect(await typed(first)).toBe('bold half a thought'));

  await first.stop();
  const again = await world.start(first);
  await again.see('heading', 'Messages');
  await openChat(again, 'Omar Fields');
  await eventually(async () => expect(await typed(again)).toBe('bold half a thought'));
  expect(await readBack(again)).toEqual([...texts, 'an <b>answer</b>']);

  // Whoever doesn't wait for it goes on behind it.
  await openChat(again, 'Mei Rivers');
  await press(again, 'button', 'Contacts');
  await press(again, 'button', 'Omar Fields');
  while (!(await typed(again))?.includes('!')) await again.main.keyboard.type('!!!!!!!!!!');
  await eventually(async () => expect(await typed(again)).toMatch(/^bold half a thought!+$/));
});

test('texts that the service never took turn failed where they were written, and come once when they are sent again', async () => {
  const [lena, omar] = await Promise.all([startWith(world, 'lena'), startWith(world, 'omar')]);
  await openChat(omar, 'Lena Brook');
  await openChat(lena, 'Omar Fields');
  await write(lena, 'first');
  await eventually(async () => expect(await read(omar)).toEqual(['first']));
  await lena.main.waitForSelector('.message-sending', { hidden: true });

  const startAgain = await world.stopService();
  await write(lena, 'second');
  await write(lena, 'lost');
  await eventually(async () => expect(await lena.main.$$('.message-resend')).toHaveLength(2));
  await startAgain();
  for (const { main } of [lena, omar]) await eventually(async () => expect(await main.$('[role="status"]')).toBeNull());
  await write(omar, 'answer');
  await eventually(async () => expect(await read(lena)).toEqual(['first', 'second', 'lost', 'answer']));
  await (await lena.see('button', 'Retry')).press('Enter');
  await eventually(async () => expect(await lena.main.$$('.message-resend')).toHaveLength(1));
  // Who clicks the chat where they are writes there, too.
  await lena.main.click('.conversation > button', { count: 2 });
  await write(lena, 'third');
  await eventually(async () => expect((await read(omar)).at(-1)).toBe('third'));
  expect(await read(omar)).toEqual(['first', 'answer', 'second', 'third']);
  expect(await read(lena)).toEqual(['first', 'lost', 'answer', 'second', 'third']);
});

test('a refused privacy choice goes back and is told, and leaves the others alone', async () => {
  const client = await startWith(world, 'lena');
  const { post } = await snsClient(world.service.address, await testClient(world.service.address).signIn('lena'));
  const flags = async () => (await post('IFriend/getUserSNSInfo')).reply.userSNSInfo;
  await post('IFriend/updateUserSNSInfo', { privacySetFlags: '10101010' });
  // The page doesn't get to know the others at first.
  world.service.control.fault({ path: '/sns/SNS/client/IFriend/getUserSNSInfo', status: 500, times: 1 });
  await press(client, 'button', 'More pages');
  await press(client, 'button', 'Settings');
  const choice = await client.main.waitForSelector('aria/Find me via account ID[role="checkbox"]');
  const isOn = () => choice!.evaluate((box) => (box as HTMLInputElement).checked);
  await eventually(async () => expect(await isOn()).toBe(true));

  world.service.control.fault({ path: '/sns/SNS/client/IFriend/updateUserSNSInfo', status: 500 });
  await choice!.press('Space');
  await client.main.waitForSelector('::-p-text(Unable to change)');
  expect(await isOn()).toBe(true);
  world.service.control.clearFaults();
  await choice!.press('Space');
  await eventually(async () => expect(await flags()).toMatchObject({ privacySetFlags: '10100010' }));
});

test('whatever closes gives the cursor back: to the box of the chat, or to the drawer that it lay over', async () => {
  const [lena, omar] = await Promise.all([startWith(world, 'lena'), startWith(world, 'omar')]);
  const { keyboard } = lena.main;
  /** The focus is on the button of this name. */
  const isOn = (name: string) =>
    eventually(async () => expect(await lena.main.evaluate(() => document.activeElement!.ariaLabel ?? document.activeElement!.textContent)).toBe(name));
  await press(omar, 'button', 'Add');
  await press(omar, 'menuitem', 'Create group');
  await press(omar, 'button', 'Chat group');
  for (const name of ['Lena Brook', 'Mei Rivers']) await press(omar, 'checkbox', name);
  await press(omar, 'button', 'OK');
  await (await lena.main.waitForSelector('.conversation > button'))!.press('Enter');
  await eventually(async () => expect(await typed(lena)).toBe(''));

  await lena.click('button', 'Group settings');
  await isOn('Group settings');
  await lena.click('button', 'Omar Fields, Lena Brook, Mei Rivers');
  await keyboard.type(' and you');
  await keyboard.press('Enter');
  await isOn('Omar Fields, Lena Brook, Mei Rivers and you');
  await press(lena, 'button', 'Mei Rivers');
  await lena.see('button', 'Send message');
  await keyboard.press('Escape');
  await isOn('Mei Rivers');
  await keyboard.press('Escape');
  await eventually(async () => expect(await typed(lena)).toBe(''));
  await lena.click('button', 'Group settings');
  await isOn('Group settings');
  await lena.main.click('.conversation > button');
  await eventually(async () => expect(await typed(lena)).toBe(''));

  await keyboard.type('Look');
  const [chooser] = await Promise.all([
    lena.main.waitForFileChooser(),
    (async () => {
      await (await lena.main.waitForSelector('[popovertarget="chat-more"]'))!.press('Enter');
      await press(lena, 'button', 'Image');
    })(),
  ]);
  await chooser.accept([join(import.meta.dirname, 'support/person.jpg')]);
  await (await lena.main.waitForSelector('.picture-message'))!.click();
  await keyboard.type('!');
  expect(await typed(lena)).toBe('Look!');
  // Held a moment too long.
  await keyboard.down('Enter');
  await keyboard.down('Enter');
  await keyboard.up('Enter');
  await eventually(async () => expect((await read(omar)).at(-1)).toBe('Look!'));
  expect(await lena.main.$('.el-message')).toBeNull();
});
