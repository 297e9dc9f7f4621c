import { expect, test } from 'vitest';
import { emotionCodes } from '@/common/emotion';
import { testClient } from '../service/testing';
import { openChat, read, startWith, until, write } from './support/chat';
import { Person } from './support/imPerson';
import { World } from './support/world';

/** Signed-in clients without a page, which send whatever they like. The others go on as if it were nothing. */
const world = new World();

test('in a chat, texts and records without end hide nothing and keep nobody from writing', async () => {
  const lena = await startWith(world, 'lena');
  await openChat(lena, 'Omar Fields');
  const { signIn } = testClient(world.service.address);
  const [{ userId }, liar] = await Promise.all([signIn('lena'), signIn('omar')]);
  const omar = new Person(world.service.address, liar);
  const record = (items: object[]) => JSON.stringify({ type: 'forward', content: { description: items } });
  omar.send(emotionCodes(5).repeat(85_000), userId);
  omar.send('a'.repeat(999_999), userId);
  for (let time = 0; time < 3; time++) omar.send(record(Array.from({ length: 220_000 }, () => ({}))), userId);
  for (let time = 0; time < 500; time++) omar.send('Me again', userId);
  omar.send('Done', userId);
  await until(async () => expect((await read(lena)).at(-1)).toBe('Done'));
  await write(lena, 'Hello');
  await until(async () => expect(omar.texts).toEqual(['Hello']));

  omar.send(record(Array.from({ length: 20_000 }, (_, at) => ({ description: `Line ${at + 1}` }))), userId);
  await (await lena.main.waitForSelector('.merged-record'))!.press('Enter');
  await lena.main.waitForSelector('.chat-record ::-p-text(Line 1)');
  await lena.main.$eval('.measured-list', (list) => list.scrollTo({ top: list.scrollHeight }));
  await lena.main.waitForSelector('.chat-record ::-p-text(Line 20000)');
  expect(await lena.main.$$eval('.chat-record li', ({ length }) => length)).toBeLessThan(100);
  omar.page.close();
});
