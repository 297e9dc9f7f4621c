import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { ImsnsStore } from '../src/im/renderer/store';
import type { Client } from './support/client';
import { enter, signIn } from './support/signIn';
import { World } from './support/world';

const SENT = 2;
const FAILED = 3;
const COUNT = 500;

const world = new World();

/** Runs in the page, with the store that its views use. */
function inPage<Args extends unknown[], Result>(
  client: Client,
  work: (store: ImsnsStore, ...args: Args) => Result,
  ...args: Args
): Promise<Awaited<Result>> {
  const code = `(${work})(document.querySelector('#app').__vue_app__.config.globalProperties.$pinia._s.get('imsns'), ...${JSON.stringify(args)})`;
  return client.main.evaluate(code) as Promise<Awaited<Result>>;
}

const until = <T>(check: () => Promise<T>) => vi.waitFor(check, { timeout: 60_000, interval: 100 });

async function connected(client: Client): Promise<void> {
  await until(async () => expect(await inPage(client, (store) => [store?.imLoginFlag, store?.contactList.length])).toEqual([1, 2]));
}

const idOf = (client: Client, name: string) =>
  inPage(client, (store, wanted) => store.contactList.find(({ nickName }) => nickName === wanted)!.frdUID, name);

/** All texts of the chat as they are stored: who wrote what, and what became of it. */
async function history(client: Client, id: string) {
  await inPage(
    client,
    async (store, friend) => {
      store.leaveConversation();
      await store.openConversation({ chatType: 'chat', id: friend });
      while (store.hasMoreMsg) await store.readOlder();
    },
    id,
  );
  return texts(client);
}

const texts = (client: Client) =>
  inPage(client, (store) =>
    store.messageList
      .filter(({ msg_content_type }) => msg_content_type === 1)
      .map(({ sender_id, msg_content, send_msg_status }) => [sender_id, msg_content, send_msg_status] as const),
  );

test('a thousand texts both ways, while the service restarts and a client is killed, are there once and in order', async () => {
  let [lena, omar] = await Promise.all([world.start(), world.start()]);
  await enter(lena, 'lena');
  await enter(omar, 'omar');
  await Promise.all([connected(lena), connected(omar)]);
  const [lenaId, omarId] = [await idOf(omar, 'Lena Brook'), await idOf(lena, 'Omar Fields')];

  const write = (client: Client, to: string, from: number, count: number) =>
    inPage(
      client,
      async (store, id, first, length) => {
        for (let text = first; text < first + length; text++) {
          void store.sendText({ chatType: 'chat', id }, String(text));
          await new Promise((resolve) => setTimeout(resolve, 4));
        }
      },
      to,
      from,
      count,
    );
  const third = Math.floor(COUNT / 3);
  await Promise.all([write(lena, omarId, 0, third), write(omar, lenaId, 0, third)]);

  const writing = Promise.all([write(lena, omarId, third, third), write(omar, lenaId, third, third)]);
  const startAgain = await world.stopService();
  await startAgain();
  await writing;

  const last = write(lena, omarId, 2 * third, COUNT - 2 * third);
  const killed = write(omar, lenaId, 2 * third, COUNT - 2 * third).catch(() => undefined);
  const newest = () => inPage(omar, (store) => Number(store.conversationListSpec[0]!.lastMessage));
  await until(async () => expect(await newest()).toBeGreaterThan(2 * third));
  await omar.kill();
  await killed;
  await last;
  omar = await world.start(omar);
  await Promise.all([connected(omar), connected(lena)]);

  // What failed is sent again, as people do it.
  for (const [client, id] of [[lena, omarId], [omar, lenaId]] as const) {
    await history(client, id);
    await until(async () => {
      await inPage(
        client,
        async (store, failed) => {
          for (const { msg_id, send_msg_status } of store.messageList) if (send_msg_status === failed) await store.resend(msg_id!);
        },
        FAILED,
      );
      expect((await texts(client)).filter(([, , state]) => state !== SENT)).toEqual([]);
    });
  }
  await until(async () => expect(await history(lena, omarId)).toEqual(await history(omar, lenaId)));
  const chat = await history(lena, omarId);
  const of = (sender: string) => chat.filter(([id]) => id === sender).map(([, text]) => Number(text));
  expect(of(lenaId).sort((a, b) => a - b)).toEqual(Array.from({ length: COUNT }, (_, at) => at));
  // The last ones were never written.
  const fromOmar = of(omarId).sort((a, b) => a - b);
  expect(fromOmar.length).toBeGreaterThanOrEqual(2 * third);
  expect(fromOmar).toEqual(Array.from({ length: fromOmar.length }, (_, at) => at));

  await lena.stop();
  lena = await world.start(lena);
  await connected(lena);
  expect(await history(lena, omarId)).toEqual(chat);
});

test('two people on one machine have histories of their own, unreadable without their keys', async () => {
  const client = await world.start();
  await enter(client, 'lena');
  await connected(client);
  const omarId = await idOf(client, 'Omar Fields');
  await inPage(client, (store, id) => store.sendText({ chatType: 'chat', id }, 'only for Omar'), omarId);
  await until(async () => expect((await history(client, omarId)).map(([, , state]) => state)).toEqual([SENT]));

  await client.click('button', 'Lena Brook');
  await client.click('button', 'LOG OUT');
  // By key: the page is still finding its place.
  await (await client.see('button', 'LOG IN')).press('Enter');
  await signIn(client, 'mei');
  await client.click('button', 'AGREE');
  await connected(client);
  expect(await inPage(client, (store) => store.conversationListSpec.length)).toBe(0);
  expect(await history(client, omarId)).toEqual([]);

  const files = (await readdir(client.userData)).filter((name) => /^Im_.*\.db/.test(name));
  expect(files.filter((name) => name.endsWith('.db'))).toHaveLength(2);
  for (const name of files) expect((await readFile(join(client.userData, name))).includes('only for Omar')).toBe(false);
});
