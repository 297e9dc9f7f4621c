import { expect, test } from 'vitest';
import { testClient } from '../service/testing';
import { openChat, read, startWith, typed, write } from './support/chat';
import type { Client } from './support/client';
import { snsClient } from './support/snsClient';
import { eventually } from './support/waiting';
import { World } from './support/world';

const world = new World();

const conversations = ({ main }: Client) =>
  main.$$eval('.conversation-name > span:first-child', (names) => names.map(({ textContent }) => textContent));

/** Somebody's phone. */
async function phone(name: string) {
  const person = await testClient(world.service.address).signIn(name);
  return { userId: person.userId, post: (await snsClient(world.service.address, person)).post };
}

test('whatever becomes of friends and groups elsewhere, words stay where they were meant', async () => {
  const [lena, own, omar, mei] = await Promise.all([startWith(world, 'lena'), phone('lena'), phone('omar'), phone('mei')]);
  const makeGroup = async (by: typeof own, grpName: string) =>
    (await by.post('IGroup/createGroup', { grpName, grpTags: 0, userList: [own.userId, mei.userId] })).reply.grpID;
  await makeGroup(omar, 'Band');
  const [choir, club] = [await makeGroup(omar, 'Choir'), await makeGroup(own, 'Club')];
  await openChat(lena, 'Mei Rivers');
  await write(lena, 'Hello');
  await lena.main.keyboard.type('a draft');
  await openChat(lena, 'Omar Fields');
  await eventually(async () => expect(await conversations(lena)).toHaveLength(4));

  await lena.main.keyboard.type('Have you heard ');
  await omar.post('IGroup/DismissGroup', { grpID: choir });
  await eventually(async () => expect((await conversations(lena))[0]).toBe('Choir'));
  await own.post('IGroup/DismissGroup', { grpID: club });
  await lena.main.keyboard.type('that Mei ');
  await mei.post('IFriend/delFriend', { frdUID: own.userId });
  await eventually(async () => expect(await conversations(lena)).toEqual(['Choir', 'Omar Fields', 'Band']));
  await write(lena, 'has moved?');
  expect(await read(lena)).toEqual(['Have you heard that Mei has moved?']);

  await lena.main.keyboard.type('Next ');
  await omar.post('IFriend/delFriend', { frdUID: own.userId });
  await eventually(async () => expect(await conversations(lena)).toEqual(['Choir', 'Band']));
  await write(lena, 'week');
  expect(await typed(lena)).toBeUndefined();
  expect(await lena.main.$$('text/Something went wrong')).toEqual([]);
  // What was to be written filters no chats, either.
  expect(await conversations(lena)).toEqual(['Choir', 'Band']);
});
