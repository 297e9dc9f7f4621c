import { randomBytes } from 'node:crypto';
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { ElementHandle } from 'puppeteer-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Fault } from '../service/control';
import type { PickKind } from '@/im/renderer/transfers/picking';
import { openChat, startWith } from './support/chat';
import type { Client } from './support/client';
import { enter } from './support/signIn';
import { eventually } from './support/waiting';
import { World } from './support/world';

const world = new World();

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'picked-'));
  await mkdir(join(folder, 'home'));
});
afterEach(() => rm(folder, { recursive: true }));

const start = (account: string) => startWith(world, account, { env: { HOME: join(folder, 'home') } });

/** Somebody whose country wants an agreement first. */
async function startAbroad(account: string): Promise<Client> {
  const client = await world.start(undefined, { env: { HOME: join(folder, 'home') } });
  await enter(client, account);
  await client.click('button', 'AGREE');
  await client.see('heading', 'Messages');
  return client;
}

async function file(name: string, content: Uint8Array): Promise<string> {
  const path = join(folder, name);
  await writeFile(path, content);
  return path;
}

async function pick({ main }: Client, kind: PickKind, ...paths: string[]): Promise<void> {
  const input = (await main.waitForSelector(`input[name="${kind}"]`)) as ElementHandle<HTMLInputElement>;
  await input.uploadFile(...paths);
}

/** What the open chat's files say, each in one line. */
const files = ({ main }: Client) =>
  main.$$eval('[role="log"] .file-message', (all) => all.map((each) => (each as HTMLElement).innerText.replace(/\s*\n\s*/g, ' ')));

test('files go out one after the other; the other one opens one and saves one', async () => {
  const [lena, omar] = await Promise.all([start('lena'), start('omar')]);
  await openChat(lena, 'Omar Fields');
  await openChat(omar, 'Lena Brook');
  const contents = [randomBytes(1_100_000), randomBytes(300_000)];
  const paths = [await file('plan.pdf', contents[0]!), await file('notes.docx', contents[1]!)];
  await pick(lena, 'file', ...paths);
  await eventually(async () =>
    expect(await files(lena)).toEqual(['plan.pdf 1.05MB OPEN FILE OPEN FOLDER', 'notes.docx 0.29MB OPEN FILE OPEN FOLDER']),
  );
  await eventually(async () => expect(await files(omar)).toEqual(['plan.pdf 1.05MB DOWNLOAD SAVE AS', 'notes.docx 0.29MB DOWNLOAD SAVE AS']));
  await omar.click('button', 'DOWNLOAD');
  await eventually(async () => expect((await files(omar))[0]).toBe('plan.pdf 1.05MB OPEN FILE OPEN FOLDER'));
  const received = join(omar.userData, 'ReceiveFile');
  expect((await readFile(join(received, 'plan.pdf'))).equals(contents[0]!)).toBe(true);
  await omar.click('button', 'SAVE AS');
  await eventually(async () => expect((await files(omar))[1]).toBe('notes.docx 0.29MB OPEN FILE OPEN FOLDER'));
  expect((await readFile(join(folder, 'home/Downloads/notes.docx'))).equals(contents[1]!)).toBe(true);
  expect(await readdir(received)).toEqual(['plan.pdf']);

  // What Lena's phone has put together has files, too, which go when she takes it back.
  await world.service.control.chats.sendRecord('lena', 'omar');
  await (await omar.main.waitForSelector('.merged-record'))!.press('Enter');
  await omar.see('dialog', 'Omar Fields and Lena Brook\'s chat history');
  await eventually(async () => expect(await omar.main.evaluate(() => document.activeElement!.closest('[role="dialog"]'))).not.toBeNull());
  const inRecord = () => omar.main.$$eval('.chat-record .file-message', (all) => all.map((each) => each.querySelector('button')!.innerText));
  await (await omar.main.$('.chat-record li:nth-child(5) .file-message button'))!.press('Enter');
  await eventually(async () => expect(await inRecord()).toEqual(['DOWNLOAD', 'OPEN FILE']));
  expect(await readdir(received)).toHaveLength(2);
  await (await lena.main.waitForSelector('.merged-record'))!.click({ button: 'right' });
  await lena.click('menuitem', 'Recall');
  await eventually(async () => expect(await omar.main.$('.chat-record')).toBeNull());
  await eventually(async () => expect(await readdir(received)).toEqual(['plan.pdf']));
});

/** Of one colour, as a camera would write it. */
async function photo({ main }: Client, name: string, width: number, height: number, colour: string): Promise<string> {
  const bytes = await main.evaluate(
    async (size, fillStyle) => {
      const canvas = new OffscreenCanvas(...size);
      const context = canvas.getContext('2d')!;
      context.fillStyle = fillStyle;
      context.fillRect(0, 0, ...size);
      return [...new Uint8Array(await (await canvas.convertToBlob({ type: 'image/jpeg' })).arrayBuffer())];
    },
    [width, height] as [number, number],
    colour,
  );
  return file(name, Uint8Array.from(bytes));
}

/** The pictures of the open chat that are drawn, by their sizes on the screen. */
const pictures = ({ main }: Client) =>
  main.$$eval('[role="log"] .picture-message img', (all) =>
    all.flatMap((each) => ((each as HTMLImageElement).naturalWidth ? [`${each.clientWidth}x${each.clientHeight}`] : [])),
  );

test('photos are seen at once, and large in a window of their own', async () => {
  const [lena, omar] = await Promise.all([start('lena'), start('omar')]);
  await openChat(lena, 'Omar Fields');
  await openChat(omar, 'Lena Brook');
  const paths = [
    await photo(lena, 'lake.jpg', 4000, 3000, 'teal'),
    await file('broken.png', randomBytes(500)),
    await photo(lena, 'tree.jpeg', 500, 1000, 'green'),
  ];
  await pick(lena, 'picture', ...paths);
  for (const client of [lena, omar]) await eventually(async () => expect(await pictures(client)).toEqual(['360x270', '120x240']));

  // Back to whom it came from, without a second upload.
  await (await omar.see('button', 'Image lake.jpg')).click({ button: 'right' });
  await omar.click('menuitem', 'Forward');
  await omar.click('checkbox', 'Lena Brook');
  await omar.click('textbox', 'Leave a message');
  await omar.main.keyboard.type('How calm it was!');
  world.service.control.fault({ path: '/mts/v2/upload', refuse: true });
  await omar.click('button', 'OK');
  await lena.main.waitForSelector('text/How calm it was!');
  for (const client of [lena, omar]) await eventually(async () => expect(await pictures(client)).toEqual(['360x270', '120x240', '360x270']));

  await (await omar.see('button', 'Image lake.jpg')).press('Enter');
  const viewer = await omar.window('/im/showImage');
  await omar.see('image', 'Image 1 / 3', viewer);
  await omar.click('button', 'Next', viewer);
  await omar.see('image', 'Image 2 / 3', viewer);
  await (await viewer.waitForSelector('button[title="Download"]:enabled'))!.click();
  await eventually(async () => expect(await readdir(join(folder, 'home/Downloads'))).toEqual([expect.stringMatching(/^download\d+\.jpe?g$/)]));
});

test('a transfer that breaks off says so, leaves nothing, and can be tried again after a restart', async () => {
  const [lena, omar] = await Promise.all([start('lena'), start('omar')]);
  await openChat(lena, 'Omar Fields');
  await openChat(omar, 'Lena Brook');
  const content = randomBytes(2_000_000);
  const paths = [await file('plan.pdf', content), await file('empty.pdf', new Uint8Array()), await file('late.pdf', content)];
  world.service.control.fault({ path: '/mts/v2/upload', refuse: true, times: 1 });
  await pick(lena, 'file', ...paths);
  await eventually(async () => expect(await files(lena)).toEqual(['plan.pdf 1.91MB Unable to send RETRY', 'late.pdf 1.91MB OPEN FILE OPEN FOLDER']));
  await lena.click('button', 'RETRY');
  await eventually(async () => expect(await files(omar)).toHaveLength(2));

  // Killed in the middle of both ways.
  world.service.control.fault({ path: '/mts', delay: 60_000 });
  await pick(lena, 'file', await file('last.pdf', content));
  await omar.click('button', 'DOWNLOAD');
  await eventually(async () => expect((await files(lena)).at(-1)).toContain('Sending…'));
  await eventually(async () => expect(await files(omar)).toContainEqual(expect.stringContaining('Downloading…')));
  await Promise.all([lena.kill(), omar.kill()]);
  world.service.control.clearFaults();
  const [lenaAgain, omarAgain] = await Promise.all([world.start(lena), world.start(omar)]);
  await Promise.all([lenaAgain, omarAgain].map((client) => client.see('heading', 'Messages')));
  await openChat(lenaAgain, 'Omar Fields');
  await openChat(omarAgain, 'Lena Brook');
  await eventually(async () => expect((await files(lenaAgain)).at(-1)).toBe('last.pdf 1.91MB Unable to send RETRY'));
  await eventually(async () => expect(await files(omarAgain)).toContainEqual(expect.stringContaining('Download failed RETRY')));
  const received = join(omar.userData, 'ReceiveFile');
  expect(await readdir(received)).toEqual([]);
  await lenaAgain.click('button', 'RETRY');
  await omarAgain.click('button', 'RETRY');
  await eventually(async () => expect(await files(omarAgain)).toHaveLength(3));
  await eventually(async () => expect(await readdir(received)).toHaveLength(1));
});

test('whatever a server answers in place of ours, a file is there whole, or can be tried again', async () => {
  const { control } = world.service;
  // Nothing is encrypted between the two.
  for (const name of ['lena', 'omar']) control.accounts.move(name, 'CN');
  const [lena, omar] = await Promise.all([startAbroad('lena'), startAbroad('omar')]);
  await openChat(lena, 'Omar Fields');
  await openChat(omar, 'Lena Brook');
  const content = randomBytes(200_000);
  const answers: Omit<Fault, 'path'>[] = [
    { status: 500, body: { error: 'The disk is full' } },
    { status: 502, body: '<html>Bad gateway</html>' },
    { status: 200 },
    { body: '<html>Welcome to our hotel</html>' },
  ];
  const tryAgain = async (client: Client) => {
    const buttons = () => client.main.$$('::-p-aria(RETRY[role="button"])');
    for (let left = answers.length; left > 0; left--) {
      await (await buttons())[0]!.press('Enter');
      await eventually(async () => expect(await buttons()).toHaveLength(left - 1));
    }
  };

  for (const answer of answers) control.fault({ path: '/mts/v2/upload', times: 1, ...answer });
  await pick(lena, 'file', ...(await Promise.all(answers.map((_, at) => file(`${at}.pdf`, content)))));
  await eventually(async () => expect(await files(lena)).toEqual(answers.map((_, at) => `${at}.pdf 0.19MB Unable to send RETRY`)));
  expect(await files(omar)).toEqual([]);
  await tryAgain(lena);
  await eventually(async () => expect(await files(omar)).toHaveLength(answers.length));

  answers[0] = { body: content.subarray(0, 100_000) };
  for (const answer of answers) {
    control.fault({ path: '/mts/files', times: 1, ...answer });
    await omar.click('button', 'DOWNLOAD');
    await eventually(async () => expect(await omar.main.$$('::-p-aria(DOWNLOAD[role="button"])')).toHaveLength(answers.length - 1 - answers.indexOf(answer)));
  }
  await eventually(async () => expect(await files(omar)).toEqual(answers.map(() => expect.stringContaining('Download failed RETRY'))));
  await tryAgain(omar);
  const received = join(omar.userData, 'ReceiveFile');
  await eventually(async () => expect(await readdir(received)).toHaveLength(answers.length));
  for (const name of await readdir(received)) expect((await readFile(join(received, name))).equals(content)).toBe(true);

  control.fault({ path: '/mts/files', times: 1, ...answers[3] });
  await pick(lena, 'picture', await photo(lena, 'lake.jpg', 800, 600, 'teal'));
  await omar.click('button', 'Click to retry');
  await eventually(async () => expect(await pictures(omar)).toEqual(['144x108']));
});

test('a photo that could not be fetched comes with a click; one that has expired says so', async () => {
  const [lena, omar] = await Promise.all([start('lena'), start('omar')]);
  await openChat(lena, 'Omar Fields');
  await openChat(omar, 'Lena Brook');
  world.service.control.fault({ path: '/mts/files', refuse: true, times: 2 });
  await pick(lena, 'picture', await photo(lena, 'lake.jpg', 800, 600, 'teal'));
  await pick(lena, 'picture', await photo(lena, 'tree.jpg', 800, 600, 'green'));
  await eventually(async () => expect(await omar.main.$$('.picture-message.is-missing')).toHaveLength(2));
  await omar.click('button', 'Click to retry');
  await eventually(async () => expect(await pictures(omar)).toEqual(['144x108']));
  await world.service.control.mts.expireFiles();
  await omar.click('button', 'Click to retry');
  await (await omar.see('button', 'Image expired or no longer exists.')).press('Enter');
  await omar.main.waitForSelector('text/Image expired or no longer exists.');
});
