/*
 * Follows one mention from the first "@" to the notice that the mentioned person gets. Mei makes
 * the group through the service alone, while Lena writes and Omar reads in windows of their own.
 * Lena's private name for Omar runs through the whole test: it is offered in her list, but the
 * text must carry his own name.
 */
import { expect, test } from 'vitest';
import { testClient } from '../service/testing';
import { openChat, read, startWith, typed, write } from './support/chat';
import type { Client } from './support/client';
import { snsClient } from './support/snsClient';
import { eventually } from './support/waiting';
import { World } from './support/world';

const world = new World();

/**
 * The selected option gets a star, so one comparison checks the names, their order and the
 * selection.
 */
const offered = ({ main }: Client) =>
  main.$$eval('[role="option"]', (options) => options.map((each) => `${each.textContent.trim()}${each.ariaSelected === 'true' ? '*' : ''}`));

test('in a group an "@" and a few letters mention somebody, who hears of it', async () => {
  const { address } = world.service;
  // The order matters below: people[0] makes the group, people[1] is Lena and people[2] is Omar.
  const people = await Promise.all(['mei', 'lena', 'omar'].map((name) => testClient(address).signIn(name)));
  // What Lena calls him is nobody else's business.
  const asLena = await snsClient(address, people[1]!);
  await asLena.post('IFriend/updateUserFrdSettings', { frdUID: people[2]!.userId, remarkName: 'My field hand' });
  const [lena, omar] = await Promise.all([startWith(world, 'lena'), startWith(world, 'omar')]);
  const { post } = await snsClient(address, people[0]!);
  await post('IGroup/createGroup', { grpName: 'Trip', userList: people.slice(1).map(({ userId }) => userId) });
  const openGroup = async () => {
    const row = await lena.main.waitForSelector('::-p-text(Trip)');
    await row!.click();
    await lena.see('heading', 'Trip');
    await lena.see('textbox', 'Write something');
  };
  await openGroup();
  const { keyboard } = lena.main;

  await keyboard.type('ask @');
  await eventually(async () => expect(await offered(lena)).toEqual(['Mei Rivers*', 'My field hand']));
  // From the first option the arrow goes round to the last one.
  await keyboard.press('ArrowUp');
  await eventually(async () => expect(await offered(lena)).toEqual(['Mei Rivers', 'My field hand*']));
  // The letters may begin a later word, as in "Rivers", and the selection moves to what is left.
  await keyboard.type('ri');
  await eventually(async () => expect(await offered(lena)).toEqual(['Mei Rivers*']));
  await keyboard.press('Enter');
  expect(await offered(lena)).toEqual([]);
  // A single Backspace takes away the whole mention, not just its last letter.
  await keyboard.press('Backspace');
  expect(await typed(lena)).toBe('ask');
  await keyboard.type('@fi');
  // With Control held, Enter still picks the option, and the text stays in the field unsent.
  await keyboard.down('Control');
  await keyboard.press('Enter');
  await keyboard.up('Control');

  // It is still one after somebody has looked elsewhere.
  await openChat(lena, 'Mei Rivers');
  await (await lena.see('button', 'Messages')).press('Enter');
  await openGroup();
  // Leaving the chat and coming back keeps the draft, now with Omar's own name instead of Lena's
  // name for him.
  await eventually(async () => expect(await typed(lena)).toMatch(/@Omar Fields$/));
  await write(lena, 'now');
  await omar.main.waitForSelector('::-p-text(Someone mentioned me)');
  expect(await read(lena)).toEqual(['ask  @Omar Fields now']);
});
