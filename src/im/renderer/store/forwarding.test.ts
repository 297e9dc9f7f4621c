import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { MessageInsert } from '../../common/database';
import { CHAT_TYPE, MSG_CONTENT_TYPE, MTS_DOWNLOAD_STATUS as STATE, SEND_MSG_STATUS } from '../../common/messageValues';
import { socialWorld } from '../../testing';
import type { Chat, Session } from '../session';
import { shownMessage } from './messageWindow';

let world: Awaited<ReturnType<typeof socialWorld>>;
let friends: string[];
/** Chats whose messages are refused. */
let blocked: string[];
/** What the server has answered, while its answers are on their way. */
let late: (() => void)[] | undefined;
let isEncrypted: boolean;
const sent: string[][] = [];
const transfers = { upload: vi.fn(), download: vi.fn(), passOn: vi.fn(), queryFileStatus: vi.fn(), cancel: vi.fn() };
const toasts = vi.hoisted(() => [] as string[]);
vi.mock('../mesBox', () => ({ mesBox: (text: string) => void toasts.push(text) }));

const chat = (id: string): Chat => ({ chatType: 'chat', id });

beforeEach(async () => {
  vi.clearAllMocks();
  sent.length = toasts.length = 0;
  [blocked, late, isEncrypted] = [[], undefined, false];
  world = await socialWorld();
  const { add, me, record, signIn, social, store } = world;
  friends = ['Ada', 'Bo', 'Cy'].map((name) => add(name).id);
  for (const id of friends) record.friends.join(me.id, id);
  transfers.passOn.mockResolvedValue([{ res: 0, url: 'passed', forwardUrl: 'passed', mid: 'm' }]);
  transfers.upload.mockResolvedValue([{ res: 0, url: 'uploaded', forwardUrl: 'uploaded', mid: 'm', filekey: '', iv: '', cryptoVersion: '' }]);
  transfers.download.mockResolvedValue([{ res: 0, path: '/fetched' }]);
  await signIn(me, {
    im: {
      imIsLogined: true,
      initConversation: async () => isEncrypted,
      drop: () => undefined,
      async sendMsg({ msgId, receiver: to, body, fileUrl }: Record<'msgId' | 'receiver' | 'body' | 'fileUrl', string>) {
        sent.push([world.store.nameOf(to), body ?? fileUrl]);
        const answer = () => void store.ackMsg({ msgId, result: blocked.includes(to) ? 2 : 1, seq: sent.length });
        if (late) late.push(answer);
        else answer();
      },
    } as never,
    files: { isThere: async (path: string) => [path.startsWith('/here') || path === '/fetched'], save: async () => ['/small'] } as never,
    transfers: transfers as unknown as Session['transfers'],
  });
  await social.login();
});
afterEach(() => world.close());

const message = (change: Partial<MessageInsert>) =>
  shownMessage({ userId: friends[0]!, senderId: friends[0]!, chatType: CHAT_TYPE.SINGLE, msgContentType: MSG_CONTENT_TYPE.FILE, mediaSize: '5;application/pdf', ...change });

test('a text goes to all at once, each with the note below; who is refused keeps nobody from it', async () => {
  const text = message({ msgContentType: MSG_CONTENT_TYPE.TEXT, msgContent: 'Hello' });
  const [ada, bo, cy] = friends.map(chat) as [Chat, Chat, Chat];
  late = [];
  const forwarded = world.store.forward(text, [ada, bo], ' Read this ');
  await vi.waitFor(() => expect(sent).toEqual([['Ada', 'Hello'], ['Ada', 'Read this'], ['Bo', 'Hello'], ['Bo', 'Read this']]));
  expect(toasts).toEqual([]);
  for (const answer of late) answer();
  await forwarded;
  expect(toasts).toEqual(['Forwarded successfully.']);
  [blocked, late] = [[ada.id], undefined];
  await world.store.forward(text, [ada, cy], '  ');
  expect([sent.slice(4), toasts[1]]).toEqual([[['Ada', 'Hello'], ['Cy', 'Hello']], 'Unable to forward.']);
});

test('a file goes to all at once, too; its note stands below it, and goes once it is there, unless it is deleted by then', async () => {
  const { database, store } = world;
  late = [];
  const forwarded = store.forward(message({ picMtsUrl: 'there' }), friends.map(chat), 'Read this');
  await vi.waitFor(() => expect(sent).toEqual([['Ada', 'passed'], ['Bo', 'passed'], ['Cy', 'passed']]));
  const [ada, bo, cy] = late;
  late = undefined;
  ada!();
  await vi.waitFor(() => expect(sent.slice(3)).toEqual([['Ada', 'Read this']]));
  expect(await database.queryMessagesBefore(friends[1]!, 9)).toMatchObject([{ msg_content: 'Read this', send_msg_status: SEND_MSG_STATUS.SEND_ING }, {}]);
  await store.openConversation(chat(friends[2]!));
  await store.removeMessage(store.messageList.at(-1)!.msg_id!);
  cy!();
  bo!();
  await forwarded;
  expect([sent.slice(4), toasts]).toEqual([[['Bo', 'Read this']], ['Forwarded successfully.']]);
});

test('below a picture that is deleted during its review the note still goes', async () => {
  const { me, record, store } = world;
  const group = record.groups.create({ name: 'Walk', managerId: me.id, memberIds: friends });
  const walk: Chat = { chatType: 'groupchat', id: group.id };
  await store.openConversation(walk);
  transfers.queryFileStatus.mockResolvedValue([0]);
  const forwarded = store.forward(message({ msgContentType: MSG_CONTENT_TYPE.IMAGE, mediaThumbnail: '/here' }), [walk], 'Read this');
  await vi.waitFor(() => expect(store.messageList).toMatchObject([{ pic_mts_url: 'uploaded' }, { msg_content: 'Read this' }]));
  await store.removeMessage(store.messageList[0]!.msg_id!);
  await forwarded;
  expect(sent.map(([, text]) => text)).toEqual(['Read this']);
});

test('a file is passed on by the server; where the connection breaks, the next one still gets it, and it can be sent again', async () => {
  transfers.passOn.mockRejectedValueOnce(new Error('The connection broke'));
  await world.store.forward(message({ picMtsUrl: 'there', filekey: 'k', iv: 'i' }), friends.slice(0, 2).map(chat), '');
  expect(transfers.passOn.mock.calls).toMatchObject([[{ url: 'there', chat: { id: friends[0] } }], [{ chat: { id: friends[1] } }]]);
  expect([sent, toasts.at(-1)]).toEqual([[['Bo', 'passed']], 'Unable to forward.']);
  await world.store.openConversation(chat(friends[0]!));
  const copy = world.store.messageList.find(({ msg_file_key }) => msg_file_key === 'k')!;
  expect([copy.mts_download_status, copy.send_msg_status]).toEqual([STATE.UPLOAD_FAILED, SEND_MSG_STATUS.SEND_FAIL]);
  await world.store.resend(copy.msg_id!);
  await vi.waitFor(() => expect(sent.at(-1)).toEqual(['Ada', 'passed']));
  expect(transfers.upload).not.toHaveBeenCalled();
});

test.each([
  ['was never on the server', { msgContent: '/here' }, 0, false],
  ['has expired there, and is here', { msgContent: '/here', picMtsUrl: 'there' }, 202, false],
  ['is plain, for an encrypted chat', { picMtsUrl: 'there' }, 0, true],
])('one that %s is uploaded', async (_, change, res, forEncrypted) => {
  isEncrypted = forEncrypted;
  transfers.passOn.mockResolvedValue([{ res }]);
  await world.store.forward(message(change), [chat(friends[0]!)], '');
  expect(transfers.upload.mock.calls).toMatchObject([[{ path: forEncrypted ? '/fetched' : '/here', isEncrypted }]]);
  expect([sent, toasts]).toEqual([[['Ada', 'uploaded']], ['Forwarded successfully.']]);
});

test('one that is nowhere goes nowhere, and no text tells of its place', async () => {
  await world.store.forward(message({ msgContent: '/gone/secret.pdf' }), [chat(friends[0]!)], 'Note');
  expect([sent, toasts]).toEqual([[], ["File doesn't exist."]]);
});
