import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { CHAT_TYPE, MSG_CONTENT_TYPE, MTS_DOWNLOAD_STATUS as STATE } from '../../common/messageValues';
import { socialWorld } from '../../testing';
import type { Session } from '../session';
import type { ChatMessage } from './messageWindow';

let world: Awaited<ReturnType<typeof socialWorld>>;
const download = vi.fn();
const removed: string[] = [];

/**
 * Also serves as the restart within a test: it signs the same person in to the same world again.
 */
const signIn = () =>
  world.signIn(world.me, {
    im: { imIsLogined: true, initConversation: async () => false } as never,
    files: { remove: async (path: string) => void removed.push(path) } as never,
    transfers: { download, cancel: vi.fn() } as unknown as Session['transfers'],
  });

// The mocks are reset before the sign-in, so that nothing it sets off counts for the test before.
beforeEach(async () => {
  removed.length = 0;
  download.mockReset().mockResolvedValue([{ res: 0, path: '/ReceiveFile/b;1.pdf', size: 500 }]);
  world = await socialWorld();
  await signIn();
});
afterEach(() => world.close());

/** What the opened record says. */
const texts = () => Array.from({ length: world.store.openedRecord!.length }, (_, at) => world.store.openedRecord!.entry(at).description);

/** A stored message with a record of these items, in the open chat. */
async function receive(...items: (object | null)[]): Promise<ChatMessage> {
  // The message is stored before the chat is opened, because the list it is then looked up in is
  // filled by the opening.
  const { database, store } = world;
  const peer = { userId: '9', senderId: '9', chatType: CHAT_TYPE.SINGLE };
  const content = JSON.stringify({ type: 'forward', content: { description: items } });
  await database.insertMessage({ ...peer, msgId: 'record', msgStatus: 2, sendMsgStatus: 2, msgContentType: MSG_CONTENT_TYPE.TEXT, msgContent: content, msgDate: 1 });
  await store.openConversation({ chatType: 'chat', id: '9' });
  return store.messageList.find(({ msg_id }) => msg_id === 'record')!;
}

const file = (name: string, more = {}) => ({ description: name, localMediaUrl: `/phone/${name}`, fileMediaUrl: `there/${name}`, ...more });

test('what was saved from a record is known after a restart, and goes with it', async () => {
  const { database, store } = world;
  store.openRecord(await receive(file('a.pdf'), { description: 'Hi' }, file('b;1.pdf')));
  // Reads the opened record at each call, since the one after the restart is a new object.
  const states = () => store.openedRecord!.media.map(({ mts_download_status }) => mts_download_status);
  expect(texts()).toEqual(['a.pdf', 'Hi', 'b;1.pdf']);
  // Index 1 among the media is place 2 in the record, as the text 'Hi' has no media. Closing the
  // record while the file is on its way must not lose the result.
  const saving = store.downloadFile(store.openedRecord!.media[1]!);
  store.closeRecord();
  await saving;
  store.end();
  await signIn();
  await store.openConversation({ chatType: 'chat', id: '9' });
  store.openRecord(store.messageList.at(-1)!);
  // The new record can know of the saved file only from what was stored with its message.
  expect(states()).toEqual([STATE.NOT_DOWNLOADED, STATE.ON_DISK]);

  await store.catchRecall({ msgId: 'record', userId: '9', conversationId: '9', time: 2 });
  expect([store.openedRecord, removed]).toEqual([undefined, ['/ReceiveFile/b;1.pdf']]);
  expect(await database.queryMessage('record')).toMatchObject([{ msg_content_type: MSG_CONTENT_TYPE.NOTIFICATION }]);
});

test('a record can’t reach what isn’t its own', async () => {
  const { database, store } = world;
  // The items below claim this message's id; its content and download state must stay as they are.
  await database.insertMessage({ userId: '9', msgId: 'victim', chatType: 1, msgStatus: 2, msgContent: 'mine', msgContentType: 1, msgDate: 0 });
  const record = await receive(
    file('..\\x.png', { msgId: 'victim' }),
    file('a.exe'),
    file('a.pdf', { msgId: 'victim' }),
    { description: '<img src=x onerror=alert(1)>' },
    null,
    { description: '{"combine_type":2' },
  );
  store.openRecord(record);
  await store.downloadFile(store.openedRecord!.media[2]!);
  // The picture is fetched by opening the record, the PDF by the call above, and 'a.exe' not at
  // all. The backslash in the first name has become an underscore, so it can't lead to another
  // folder.
  expect(download.mock.calls.map(([{ to }]) => to.name)).toEqual(['.._x.png', 'a.pdf']);
  expect(await database.queryMessage('victim')).toMatchObject([{ msg_content: 'mine', mts_download_status: null }]);
  // Markup stays plain text, null counts as an unsupported type, and the card is recognised
  // although its JSON is cut off.
  expect(texts().slice(3)).toEqual([
    '<img src=x onerror=alert(1)>',
    'This message type isn\'t supported with this version.',
    '[Contact card]',
  ]);
});
