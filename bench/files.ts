import { createHash, randomBytes } from 'node:crypto';
import { createWriteStream, openAsBlob } from 'node:fs';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { ElementHandle, Page } from 'puppeteer-core';
import { MTS_DOWNLOAD_STATUS } from '@/im/common/messageValues';
import type { ImsnsStore } from '@/im/renderer/store';
import type { Service } from '../test/support/built';
import { filesLogin } from '../service/mts/testing';
import { SharedRecord } from '../service/record';
import { testClient } from '../service/testing';
import { Clients } from './clients';
import { heapOf, inPage, openMessaging } from './imsnsPage';
import { compare, median, type Print } from './report';

const SIZE = 9 * 1024 * 1024;
const FILES = 50;
const PHOTOS = 20;
const OPENINGS = 30;

const mb = (bytes: number) => bytes / 2 ** 20;

/** Large files and photos between two clients on this machine. */
export async function run(print: Print): Promise<void> {
  await Clients.lend(async (clients) => {
    const { folder } = clients;
    const dataDir = join(folder, 'service');
    const service = await clients.serve(dataDir);
    const [lena, omar] = [await openMessaging(clients, 'lena'), await openMessaging(clients, 'omar')];
    for (const [page, peer] of [[lena, 'Omar Fields'], [omar, 'Lena Brook']] as const) await inPage(page, openChat, peer);

    const file = join(folder, 'file.pdf');
    await writeFile(file, randomBytes(SIZE));
    await carry(lena, omar, file);
    await carry(omar, lena, file);
    const heap = await heapOf(lena);
    const transferBare = await bareTransfer(service, dataDir, file);
    const [times, bare]: [number[], number[]] = [[], []];
    // In turns: what else the machine does slows both.
    for (let round = 0; round < FILES; round++) {
      times.push(await carry(lena, omar, file));
      await carry(omar, lena, file);
      bare.push(await transferBare());
    }
    print(
      compare({
        measure: 'a 9 MB file, from the pick in one client to the disk of the other, encrypted',
        value: median(times),
        against: 'bare upload and download of it through the service',
        baseline: median(bare),
        unit: 'ms',
        aim: { times: 1.5 },
      }),
    );
    const more = mb((await heapOf(lena)) - heap);
    print(`the page's heap after ${FILES} such files each way: ${more.toFixed(1)} MB more than before (aim: at most 10 MB)`);

    await openingWithPhotos(print, lena, omar, folder);
  });
}

async function pick(page: Page, kind: string, ...files: string[]): Promise<void> {
  const input = (await page.waitForSelector(`input[name="${kind}"]`)) as ElementHandle<HTMLInputElement>;
  await input.uploadFile(...files);
}

/** Milliseconds from the pick until the other one, who wants every file at once, has it. Both pages have the same clock. */
async function carry(from: Page, to: Page, file: string): Promise<number> {
  const arrived = inPage(to, fetchNext, MTS_DOWNLOAD_STATUS.NOT_DOWNLOADED);
  const picked = from.evaluate(nextPick);
  await pick(from, 'file', file);
  return (await arrived) - (await picked);
}

/** Gives the milliseconds that each transfer takes. */
async function bareTransfer({ address }: Service, dataDir: string, file: string): Promise<() => Promise<number>> {
  const record = await SharedRecord.open(dataDir);
  const { base, userId, mcode, cookie } = await filesLogin(testClient(address), record, 'lena');
  record.close();
  const headers = { cookie };
  const signature = createHash('sha256').update(await readFile(file)).digest('hex');
  return async () => {
    const start = performance.now();
    const form = new FormData();
    for (const [name, value] of Object.entries({ signature, uID: userId, mcode })) form.set(name, value);
    form.set('file', await openAsBlob(file), 'file.pdf');
    const upload = await fetch(`${base}/v2/upload?userid=${userId}`, { method: 'POST', headers, body: form });
    const { url } = (await upload.json()) as { url: string };
    const download = await fetch(`${url}?${new URLSearchParams({ userid: userId, mcode })}`, { headers });
    await pipeline(Readable.fromWeb(download.body! as never), createWriteStream(`${file}.copy`));
    return performance.now() - start;
  };
}

/** The same chat, first with texts and then with photos as its newest messages. */
async function openingWithPhotos(print: Print, lena: Page, omar: Page, folder: string): Promise<void> {
  const measure = async () => {
    const times: number[] = [];
    for (let round = 0; round < OPENINGS; round++) {
      await inPage(omar, openChat, 'Mei Rivers');
      times.push(await inPage(omar, openChat, 'Lena Brook'));
    }
    return median(times);
  };
  await inPage(lena, sendTexts, PHOTOS);
  await inPage(omar, hasNewest, PHOTOS, false);
  const texts = await measure();

  const photo = Buffer.from(await lena.evaluate(drawPhoto), 'base64');
  const path = join(folder, 'photo.jpg');
  // What follows a picture's end is no part of it, but travels.
  await writeFile(path, Buffer.concat([photo, randomBytes(SIZE - photo.length)]));
  for (let round = 0; round < PHOTOS; round++) await pick(lena, 'picture', path);
  await inPage(omar, hasNewest, PHOTOS, true);
  print(
    compare({
      measure: `opening a chat whose newest ${PHOTOS} messages are photos of 9 MB, until names and frames are painted`,
      value: await measure(),
      against: 'the same chat with texts',
      baseline: texts,
      unit: 'ms',
      aim: { more: 20 },
    }),
  );
}

// What follows runs in the page.

async function openChat(store: ImsnsStore, name: string): Promise<number> {
  const start = performance.now();
  const { frdUID } = store.contactList.find(({ nickName }) => nickName === name)!;
  location.hash = `#/im/messagelist/ChatView/chat/${frdUID}`;
  const isShown = () =>
    document.querySelector('.chat-header h2')?.textContent?.trim() === name && document.querySelector('.message-list [data-key]');
  while (!isShown()) await new Promise((resolve) => setTimeout(resolve));
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  return performance.now() - start;
}

/** Not among TypeScript's own types yet. */
declare const scheduler: { postTask(task: () => void): Promise<void> };

const nextPick = () =>
  new Promise<number>((resolve) => document.addEventListener('change', () => resolve(Date.now()), { capture: true, once: true }));

/** Downloads the next file that comes, and tells when it is there. */
async function fetchNext(store: ImsnsStore, notDownloaded: number): Promise<number> {
  const known = new Set(store.messageList.map(({ msg_id }) => msg_id));
  const isNew = () => store.messageList.find(({ msg_id, mts_download_status }) => !known.has(msg_id) && mts_download_status === notDownloaded);
  // Timers would come up to 4 ms late.
  while (!isNew()) await scheduler.postTask(() => undefined);
  await store.downloadFile(isNew()!);
  return Date.now();
}

async function sendTexts(store: ImsnsStore, count: number): Promise<void> {
  const { chatType, id } = store.messageWindow!;
  for (let at = 0; at < count; at++) await store.sendText({ chatType, id }, `Text ${at}`);
}

async function hasNewest(store: ImsnsStore, count: number, arePhotos: boolean): Promise<void> {
  const isThere = () => {
    const newest = store.messageList.slice(-count);
    return newest.length === count && newest.every(({ msg_content_type, msg_content }) => (arePhotos ? msg_content!.includes('/') : msg_content_type === 1));
  };
  while (!isThere()) await new Promise((resolve) => setTimeout(resolve, 50));
}

/** Twelve megapixels, in Base64. */
async function drawPhoto(): Promise<string> {
  const canvas = new OffscreenCanvas(4000, 3000);
  const context = canvas.getContext('2d')!;
  for (let at = 0; at < 2000; at++) {
    context.fillStyle = `hsl(${at * 7} 60% 50%)`;
    context.fillRect((at * 397) % 4000, (at * 211) % 3000, 300, 200);
  }
  const bytes = new Uint8Array(await (await canvas.convertToBlob({ type: 'image/jpeg' })).arrayBuffer());
  let text = '';
  for (const byte of bytes) text += String.fromCharCode(byte);
  return btoa(text);
}
