/*
 * Tests that texts, histories and groups survive restarts, kills and failures of the service. Most
 * tests reach past the views: inPage runs a function inside the client's page on its store, and
 * the helpers for IDs and texts are built on it. A test first waits until the client is connected,
 * since IDs are read from the loaded contacts. The list of messages holds only what has been
 * loaded of the open chat, so history opens it anew and reads back to its beginning before
 * anything is compared.
 */
import { mkdir, readdir, readFile, rename, rmdir } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { testClient } from '../service/testing';
import type { ImsnsStore } from '../src/im/renderer/store';
import type { Client } from './support/client';
import { openChat, read, startWith, write } from './support/chat';
import { clickOn } from './support/clickOn';
import { enter, signIn } from './support/signIn';
import { snsClient } from './support/snsClient';
import { eventually, reads } from './support/waiting';
import { World } from './support/world';

const SENT = 2;
const FAILED = 3;
/**
 * So many texts from each of the two, which makes the thousand.
 */
const COUNT = 500;

const world = new World();

/** Runs in the page, with the store that its views use. */
function inPage<Args extends unknown[], Result>(
  client: Client,
  work: (store: ImsnsStore, ...args: Args) => Result,
  ...args: Args
): Promise<Awaited<Result>> {
  // The function travels as its source text, so it can use nothing from around it, not even a
  // constant of this module. Values have to come in as arguments that survive JSON; this is why
  // FAILED is handed over below.
  const code = `(${work})(document.querySelector('#app').__vue_app__.config.globalProperties.$pinia._s.get('imsns'), ...${JSON.stringify(args)})`;
  return client.main.evaluate(code) as Promise<Awaited<Result>>;
}

async function connected(client: Client): Promise<void> {
  // The store may not be there yet while the page loads, hence the question marks. Each of the
  // people used here has two contacts.
  await eventually(async () => expect(await inPage(client, (store) => [store?.imLoginFlag, store?.contactList.length])).toEqual([1, 2]));
}

const idOf = (client: Client, name: string) =>
  inPage(client, (store, wanted) => store.contactList.find(({ nickName }) => nickName === wanted)!.frdUID, name);

/** Lena and Omar, each at a client of their own. */
async function two() {
  const [lena, omar] = await Promise.all([world.start(), world.start()]);
  await enter(lena, 'lena');
  await enter(omar, 'omar');
  await Promise.all([connected(lena), connected(omar)]);
  // A client's contacts do not include its own user, so each ID is read at the other's client.
  return { lena, omar, lenaId: await idOf(omar, 'Lena Brook'), omarId: await idOf(lena, 'Omar Fields') };
}

/** All texts of the chat as they are stored: who wrote what, and what became of it. */
async function history(client: Client, id: string) {
  await inPage(
    client,
    async (store, friend) => {
      // Leaving first makes the store open the chat anew, even if it is the one already open.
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
  const clients = await two();
  const { lenaId, omarId } = clients;
  let { lena, omar } = clients;

  // Sends the numbers from the given one upwards as texts, one about every four milliseconds. No
  // sending is waited for, so many are under way at once when the service stops or the client
  // dies.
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
  // 500 gives 166: the first two parts take the numbers 0 to 331 and the last part the remaining
  // 168, so nothing is lost to rounding.
  const third = Math.floor(COUNT / 3);
  await Promise.all([write(lena, omarId, 0, third), write(omar, lenaId, 0, third)]);

  // Not awaited yet, so that the service goes away and comes back in the midst of the writing.
  const writing = Promise.all([write(lena, omarId, third, third), write(omar, lenaId, third, third)]);
  const startAgain = await world.stopService();
  await startAgain();
  await writing;

  const last = write(lena, omarId, 2 * third, COUNT - 2 * third);
  // The kill takes the page away under the running call, which then fails; that failure is
  // expected and swallowed.
  const killed = write(omar, lenaId, 2 * third, COUNT - 2 * third).catch(() => undefined);
  const newest = () => inPage(omar, (store) => Number(store.conversationListSpec[0]!.lastMessage));
  // A number above 332 can only come from the last part, so the kill falls into a time when that
  // part is being written.
  await eventually(async () => expect(await newest()).toBeGreaterThan(2 * third));
  await omar.kill();
  await killed;
  await last;
  // Starting from the old client brings back the same person with what was stored.
  omar = await world.start(omar);
  await Promise.all([connected(omar), connected(lena)]);

  // What failed is sent again, as people do it.
  for (const [client, id] of [[lena, omarId], [omar, lenaId]] as const) {
    // Resending goes through the loaded messages only, so the whole history has to be loaded
    // before.
    await history(client, id);
    // Each round sends the failed texts again and then demands that all are sent. Texts still
    // under way make it fail and lead to another round.
    await eventually(async () => {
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
  // Sender, text and state are compared as one list, so both sides must also agree on the order.
  await eventually(async () => expect(await history(lena, omarId)).toEqual(await history(omar, lenaId)));
  const chat = await history(lena, omarId);
  const of = (sender: string) => chat.filter(([id]) => id === sender).map(([, text]) => Number(text));
  // Texts that were sent again may stand later than their number says, hence the sorting. A lost
  // or doubled one would still break the row from 0 to 499.
  expect(of(lenaId).sort((a, b) => a - b)).toEqual(Array.from({ length: COUNT }, (_, at) => at));
  // The last ones were never written.
  const fromOmar = of(omarId).sort((a, b) => a - b);
  // The first two parts were written before the kill, so at least 332 must be there. Behind them
  // the row may stop early but has no gap: 400 texts must be exactly 0 to 399.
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
  await eventually(async () => expect((await history(client, omarId)).map(([, , state]) => state)).toEqual([SENT]));

  await client.click('button', 'Lena Brook');
  await client.click('button', 'LOG OUT');
  // By key: the page is still finding its place.
  await (await client.see('button', 'LOG IN')).press('Enter');
  await signIn(client, 'mei');
  await client.click('button', 'AGREE');
  await connected(client);
  expect(await inPage(client, (store) => store.conversationListSpec.length)).toBe(0);
  expect(await history(client, omarId)).toEqual([]);

  // The pattern is open at its end and also takes in files with more behind ".db", which could
  // hold the text as well. Only the names that end there are counted: one history for each person.
  const files = (await readdir(client.userData)).filter((name) => /^Im_.*\.db/.test(name));
  expect(files.filter((name) => name.endsWith('.db'))).toHaveLength(2);
  // The raw bytes are searched, so the text must not stand in any of these files as it was typed.
  for (const name of files) expect((await readFile(join(client.userData, name))).includes('only for Omar')).toBe(false);
});

test('whose history can not be opened is signed in until they say otherwise, and has it once it can', async () => {
  const before = await startWith(world, 'lena');
  await openChat(before, 'Omar Fields');
  await write(before, 'Hello');
  // The text has to be in the history before the client stops, because it is what must be found
  // again at the end.
  await before.main.waitForSelector('.message-bubble');
  await before.stop();
  const file = (await readdir(before.userData)).find((name) => /^Im_.*db$/.test(name))!;
  const path = join(before.userData, file);
  await rename(path, `${path}.away`);
  // A folder under the file's name cannot be opened as a database, while the real file waits
  // unharmed next to it.
  await mkdir(path);
  const lena = await world.start(before);
  await reads(lena.main, 'Unable to open your chat history. Try again?');
  // Escape must not count as an answer: RETRY is still there to be pressed afterwards.
  await lena.main.keyboard.press('Escape');
  // The folder has to go first, since a file cannot be renamed onto it.
  await rmdir(path);
  await rename(`${path}.away`, path);
  await lena.click('button', 'RETRY');
  await openChat(lena, 'Omar Fields');
  await eventually(async () => expect(await read(lena)).toEqual(['Hello']));
});

test('texts recalled just before a kill are recalled for everybody, and can be written anew', async () => {
  const { omar, lenaId, omarId, ...clients } = await two();
  let { lena } = clients;
  // Opens the chat with Omar, so that the list of messages read below is that of this chat.
  await history(lena, omarId);
  await inPage(
    lena,
    async (store, id) => {
      for (let text = 0; text < 15; text++) await store.sendText({ chatType: 'chat', id }, String(text));
    },
    omarId,
  );
  await eventually(async () => expect((await texts(lena)).filter(([, , state]) => state === SENT)).toHaveLength(15));
  // None of the recalls is awaited, so the call returns while they are still on their way and the
  // kill can cut in between.
  const recall = (store: ImsnsStore) => void store.messageList.forEach(({ msg_id }) => void store.recall(msg_id!));
  await inPage(lena, recall);
  await new Promise((resolve) => setTimeout(resolve, 10));
  await lena.kill();
  lena = await world.start(lena);
  await connected(lena);

  // What never left is there on both sides.
  await eventually(async () => expect(await history(lena, omarId)).toEqual(await history(omar, lenaId)));
  const kept = await inPage(lena, (store) =>
    Promise.all(store.messageList.filter(({ revoke_time }) => revoke_time).map(({ msg_id }) => store.recalledText(msg_id!))),
  );
  // How many recalls got out before the kill differs from run to run, but the sum does not: nine
  // recalled leave six texts standing.
  expect(kept.length + (await texts(lena)).length).toBe(15);
  // Each recalled text must still be known to its sender, or there would be nothing to write anew.
  expect(kept).not.toContain('');
});

test('a group that failed to load, and who leaves it, look the same in every window and after a restart', async () => {
  const { omar, lenaId, omarId, ...clients } = await two();
  let { lena } = clients;
  const mei = await snsClient(world.service.address, await testClient(world.service.address).signIn('mei'));
  /** The group's row and its chat, as a person finds them. */
  const look = async (client: Client, count: number) => {
    await (await client.see('button', 'Messages')).press('Enter');
    await clickOn(client.main, '[role="listitem"] button ::-p-text(Trip)');
    await client.see('heading', 'Trip');
    await client.main.waitForSelector(`.chat-header ::-p-text((${count}))`);
    await client.see('textbox', 'Write something');
  };

  // Holds until it is cleared, so both clients hear of the group but cannot load its details. The
  // row must appear in spite of that.
  world.service.control.fault({ path: '/sns/SNS/client/IGroup/getGroupInfo', status: 500 });
  const { reply } = await mei.post('IGroup/createGroup', { grpName: 'Trip', userList: [lenaId, omarId] });
  const listed = (client: Client) => inPage(client, (store) => store.conversationListSpec.length);
  await eventually(async () => expect([await listed(lena), await listed(omar)]).toEqual([1, 1]));
  world.service.control.clearFaults();
  // Opening the chat after the fault is over has to bring the members: Mei, Lena and Omar.
  await look(lena, 3);
  await look(omar, 3);

  // Mei takes Omar out, and two remain. Lena's open window must show it, and so must her client
  // after a kill.
  await mei.post('IGroup/delGrpMember', { grpID: reply.grpID, userList: [omarId] });
  await look(lena, 2);
  await lena.kill();
  lena = await world.start(lena);
  await look(lena, 2);
});
