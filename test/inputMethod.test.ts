import { expect, test } from 'vitest';
import { testClient } from '../service/testing';
import { read, startWith, typed } from './support/chat';
import { snsClient } from './support/snsClient';
import { eventually } from './support/waiting';
import { World } from './support/world';

const world = new World();

test('an input method has its keys for itself, and finds a place to write behind a mention', async () => {
  const { address } = world.service;
  const people = await Promise.all(['mei', 'lena', 'omar'].map((name) => testClient(address).signIn(name)));
  const client = await startWith(world, 'lena');
  const { main } = client;
  const { post } = await snsClient(address, people[0]!);
  await post('IGroup/createGroup', { grpName: 'Trip', userList: people.slice(1).map(({ userId }) => userId) });
  const session = await main.createCDPSession();
  const press = (code: string) =>
    session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Process', code, windowsVirtualKeyCode: 229 });
  /** Like those that keep the caret before what they compose. */
  const compose = async (text: string) => {
    await press('KeyN');
    await session.send('Input.imeSetComposition', { text, selectionStart: 0, selectionEnd: 0 });
  };

  await (await main.waitForSelector('::-p-text(Trip)'))!.click();
  await client.see('textbox', 'Write something');
  await main.keyboard.type('@mei');
  await main.waitForSelector('[role="option"]');
  await main.keyboard.press('Enter');
  await compose('ni');
  expect(await main.evaluate(() => getSelection()!.anchorNode!.parentElement!.closest('[contenteditable="false"]'))).toBe(null);
  await session.send('Input.insertText', { text: '你' });
  // Nothing can be written in the mention itself.
  await (await main.waitForSelector('.writing-box > span'))!.click();
  await main.keyboard.type('+');
  await main.keyboard.press('Enter');
  await eventually(async () => expect(await read(client)).toEqual([' @Mei Rivers +你']));

  await (await main.waitForSelector('.message-content'))!.click();
  await compose('hao');
  expect(await typed(client)).toBe('hao');

  await client.click('button', 'Add');
  await client.click('menuitem', 'Add contact');
  await main.waitForSelector('.el-dialog input:focus');
  await compose('hao');
  await press('Escape');
  await session.send('Input.imeSetComposition', { text: '', selectionStart: 0, selectionEnd: 0 });
  await main.keyboard.type('omar');
  expect(await main.$eval('.el-dialog input', ({ value }) => value)).toBe('omar');
});
