import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { watch } from 'vue';
import { CHAT_TYPE, MSG_CONTENT_TYPE, MTS_DOWNLOAD_STATUS as STATE, SEND_MSG_STATUS } from '../../common/messageValues';
import type { DownloadAnswer, Upload, UploadAnswer } from '../../common/transfers';
import { socialWorld } from '../../testing';
import type { Chat, Session } from '../session';

const { NOT_FRIEND_TIP, SEND_ING, SEND_FAIL } = SEND_MSG_STATUS;

let world: Awaited<ReturnType<typeof socialWorld>>;
let chat: Chat;
/** Uploads that wait for the server's answer, in the order in which they began. */
let uploads: (Upload & { answer(reply: Partial<UploadAnswer> | Error): void })[];
let isEncrypted: boolean | undefined;
const sent: { msgId: string; fileUrl: string; filekey: string }[] = [];
const removed: string[] = [];
const transfers = { upload: vi.fn(), download: vi.fn(), queryFileStatus: vi.fn(), cancel: vi.fn() };
const toasts = vi.hoisted(() => [] as string[]);
vi.mock('../mesBox', () => ({ mesBox: (text: string) => void toasts.push(text) }));

const until = (check: () => unknown) => vi.waitFor(check, { timeout: 15_000, interval: 10 });
const file = (name: string, size = 5) => new File(['x'.repeat(size)], name, { type: 'application/pdf' });

/** Of the open chat: each file's name with its state and that of its message. */
const shown = () =>
  world.store.messageList.slice(1).map(({ media_remark, mts_download_status, send_msg_status }) => [media_remark, mts_download_status, send_msg_status]);

beforeEach(async () => {
  world = await socialWorld();
  for (const list of [sent, removed, toasts]) list.length = 0;
  [uploads, isEncrypted] = [[], true];
  transfers.upload.mockImplementation(
    (upload: Upload) =>
      new Promise((resolve, reject) =>
        uploads.push({ ...upload, answer: (reply) => (reply instanceof Error ? reject(reply) : resolve([{ res: 0, url: 'u', filekey: '', ...reply }])) }),
      ),
  );
  transfers.cancel.mockImplementation((id: string) => uploads.find((each) => each.id === id)?.answer(new Error('cancelled')));
  await world.signIn(world.me, {
    im: { imIsLogined: true, sendMsg: async (message: never) => void sent.push(message), initConversation: async () => isEncrypted } as never,
    files: { pick: async () => ['/a', '/b', '/c'], isThere: async (path: string) => [path !== '/gone'], save: async () => ['/small'], remove: async (path: string) => void removed.push(path) } as never,
    transfers: transfers as unknown as Session['transfers'],
  });
  chat = { chatType: 'chat', id: world.me.id };
  await world.store.openConversation(chat);
  // The line about encryption.
  await until(() => expect(world.store.messageList).toHaveLength(1));
});
afterEach(async () => {
  vi.unstubAllGlobals();
  await world.close();
});

test('picked files go one after the other, past one that fails; what was cancelled never goes', async () => {
  const picked = [file('a.pdf'), file('empty.pdf', 0), file('b.pdf'), file('c.exe'), file('c.pdf')];
  const wereSending: boolean[] = [];
  const stop = watch(() => world.store.messageList, (list) => wereSending.push(world.store.transfers.has(list.at(-1)!.msg_id!)), { flush: 'sync' });
  await world.store.sendFiles(chat, 'file', picked);
  stop();
  expect(wereSending).toEqual([true, true, true]);
  expect(toasts).toEqual(["Unable to upload empty files.\nThis type of file can't be sent."]);
  await until(() => expect(uploads).toHaveLength(1));
  expect([...world.store.transfers.values()].map(({ way }) => way)).toEqual(['up', 'up', 'up']);
  await world.store.cancelTransfer(world.store.messageList[3]!.msg_id!);
  uploads[0]!.answer({ res: 301 });
  await until(() => expect(uploads).toHaveLength(2));
  uploads[1]!.answer({ filekey: 'key', url: 'there' });
  await until(() => expect(sent).toEqual([expect.objectContaining({ fileUrl: 'there', filekey: 'key', appName: 'b.pdf' })]));
  expect(shown()).toEqual([
    ['a.pdf', STATE.UPLOAD_FAILED, SEND_FAIL],
    ['b.pdf', STATE.ON_DISK, SEND_ING],
    ['c.pdf', STATE.UPLOAD_CANCELLED, SEND_FAIL],
  ]);
  expect([toasts.at(-1), uploads.length, world.store.transfers.size]).toEqual(['Invalid file. Unable to upload.', 2, 0]);

  // What is sent again is the newest, in the list of conversations, too.
  const again = world.store.messageList[1]!;
  await world.store.sendFileAgain(again);
  expect(shown().map(([name]) => name)).toEqual(['b.pdf', 'c.pdf', 'a.pdf']);
  expect(world.store.conversationOf(chat.id)?.msgId).toBe(again.msg_id);
});

test('a chat that is deleted takes its files along: on their way, waiting, or just there', async () => {
  const { store } = world;
  await store.sendFiles(chat, 'file', [file('a.pdf'), file('b.pdf')]);
  await until(() => expect(uploads).toHaveLength(1));
  await store.deleteConversation(chat.id);
  await until(() => expect(store.transfers.size).toBe(0));
  expect(transfers.cancel).toHaveBeenLastCalledWith(uploads[0]!.id);

  await store.sendFiles(chat, 'file', [file('c.pdf')]);
  await until(() => expect(uploads).toHaveLength(2));
  uploads[1]!.answer({ url: 'there' });
  await store.deleteConversation(chat.id);
  await until(() => expect(store.transfers.size).toBe(0));
  // The chat's turn has come and gone.
  await store.sendText(chat, 'last');
  expect([uploads.length, sent]).toEqual([2, [expect.objectContaining({ body: 'last' })]]);
});

test('nothing goes out while nobody knows whether its chat is encrypted', async () => {
  isEncrypted = undefined;
  await world.store.sendFiles({ chatType: 'groupchat', id: '5' }, 'file', [file('a.pdf')]);
  await until(() => expect(toasts).toEqual(['System error. Unable to upload.']));
  expect([uploads, sent]).toEqual([[], []]);
});

/** Every file is a picture. */
function drawPictures(): void {
  vi.stubGlobal('Image', class { set onload(loaded: () => void) { setTimeout(loaded); } });
  vi.stubGlobal('createImageBitmap', async () => ({ width: 400, height: 300, close: () => undefined }));
}

test('who sends to somebody that is no friend reads so at once: above a picture, below a file', async () => {
  drawPictures();
  await world.social.contacts.initConstact(true);
  const eve: Chat = { chatType: 'chat', id: world.add('Eve').id };
  await world.store.openConversation(eve);
  await world.store.sendFiles(eve, 'picture', [file('a.png')]);
  await world.store.sendFiles(eve, 'file', [file('b.pdf')]);
  const rows = world.store.messageList.map(({ media_remark, send_msg_status }) => media_remark ?? send_msg_status);
  // Another line may tell about encryption.
  expect(rows.slice(-4)).toEqual([NOT_FRIEND_TIP, 'a.png', 'b.pdf', NOT_FRIEND_TIP]);
});

test('a group’s plain picture goes out once it has passed its review, unless it was deleted meanwhile', async () => {
  drawPictures();
  isEncrypted = false;
  const group: Chat = { chatType: 'groupchat', id: '5' };
  const asked: Record<string, number> = {};
  transfers.queryFileStatus.mockImplementation(async ({ mid }: { mid: string }) => {
    asked[mid] = (asked[mid] ?? 0) + 1;
    if (mid === 'refused') return [117];
    return [asked[mid] === 1 ? 116 : 0];
  });
  for (const mid of ['refused', 'deleted', 'passed']) {
    await world.store.sendFiles(group, 'picture', [file('a.png')]);
    await until(() => expect(uploads.at(-1)?.isEncrypted).toBe(false));
    const { id, answer } = uploads.pop()!;
    answer({ mid, url: mid });
    if (mid === 'deleted') await world.database.deleteMessage(id);
  }
  await until(() => expect(sent).toEqual([expect.objectContaining({ fileUrl: 'passed', lengthWidth: '400*300' })]));
  expect(asked).toEqual({ refused: 1, deleted: 2, passed: 2 });
});

async function receive(message: { msgContentType: number; msgContent: string; filekey?: string; iv?: string }) {
  const row = { senderId: '9', userId: chat.id, msgId: crypto.randomUUID(), chatType: CHAT_TYPE.SINGLE, msgStatus: 2, mediaRemark: 'a.pdf', picMtsUrl: 'u' };
  await world.database.insertMessages([{ ...row, ...message, mtsDownloadStatus: STATE.NOT_DOWNLOADED }]);
  await world.store.openConversation(chat);
  return world.store.messageList.at(-1)!;
}

test.each([
  [{ res: 202, path: '', size: 0 }, STATE.EXPIRED, 'content', 'Content has expired.'],
  [{ res: 403, path: '', size: 0 }, STATE.DOWNLOAD_FAILED, 'content', 'System error. Unable to download.'],
  [new Error('ENOSPC'), STATE.DOWNLOAD_FAILED, 'content', 'System error. Unable to download.'],
  [{ res: 0, path: '/there/a.pdf', size: 5 }, STATE.ON_DISK, '/there/a.pdf', undefined],
] satisfies [DownloadAnswer | Error, ...unknown[]][])('a download that ends with %o', async (answer, state, content, toast) => {
  transfers.download.mockImplementation(async () => {
    if (answer instanceof Error) throw answer;
    return [answer];
  });
  const message = await receive({ msgContentType: MSG_CONTENT_TYPE.FILE, msgContent: 'content' });
  await world.store.downloadFile(message);
  const [stored] = await world.database.queryMessage(message.msg_id!);
  for (const { mts_download_status, msg_content } of [message, stored!]) expect([mts_download_status, msg_content]).toEqual([state, content]);
  expect(toasts).toEqual(toast ? [toast] : []);
});

test('the viewer waits for a picture that its chat fetches, and has a failed one fetched again', async () => {
  vi.stubGlobal('window', { fetch: async () => new Response('x') });
  drawPictures();
  transfers.download.mockRejectedValueOnce(new Error('broken')).mockResolvedValue([{ res: 0, path: '/there/a.png', size: 5000 }]);
  const message = await receive({ msgContentType: MSG_CONTENT_TYPE.RECEIVED_IMAGE, msgContent: 'failed', filekey: 'key', iv: 'iv' });
  world.store.fetchPicture(message);
  expect(await world.store.fullPicture(message)).toBe('');
  expect(await world.store.fullPicture(message)).toBe('/there/a.png');
});

test('a picture that is taken back while it comes leaves nothing', async () => {
  let arrive!: (reply: [DownloadAnswer]) => void;
  transfers.download.mockReturnValue(new Promise((resolve) => (arrive = resolve)));
  const message = await receive({ msgContentType: MSG_CONTENT_TYPE.RECEIVED_IMAGE, msgContent: 'failed' });
  world.store.fetchPicture(message);
  await until(() => expect(transfers.download).toHaveBeenCalled());
  await world.store.catchRecall({ msgId: message.msg_id!, userId: '9', conversationId: chat.id, time: Date.now() });
  arrive([{ res: 0, path: '/there/a.png', size: 5000 }]);
  await until(() => expect(world.store.transfers.size).toBe(0));
  const [stored] = await world.database.queryMessage(message.msg_id!);
  expect([stored!.msg_content, message.msg_content]).toEqual(Array(2).fill(expect.stringContaining('recalled a message')));
  expect([removed, toasts]).toEqual([['/there/a.png'], []]);
});
