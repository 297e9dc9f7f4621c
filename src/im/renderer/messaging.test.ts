import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { stateStore } from '@/framework/common/stores';
import type { Remote } from '@/framework/common/service';
import { IM } from '@/platform/im/renderer';
import { MessagingPage, Person, PHONE, type PersonOptions } from '../../../test/support/imPerson';
import type { Account } from '../../../service/record';
import type { MessageDatabase } from '../common/database';
import { MSG_CONTENT_TYPE, SEND_MSG_STATUS } from '../common/messageValues';
import { socialWorld } from '../testing';
import { IMSDK } from './connection/IMSDK';
import { Messaging } from './messaging';
import type { ChatNotice } from './notices';

const { SEND_ING, SEND_SUCCESS, SEND_FAIL, NOT_FRIEND_TIP } = SEND_MSG_STATUS;

let world: Awaited<ReturnType<typeof socialWorld>>;
let messaging: Messaging;
let page: MessagingPage;
/** Each takes the place of a call to the message database. */
let calls: { -readonly [Name in keyof Remote<MessageDatabase>]?: Remote<MessageDatabase>[Name] };
/** How many messages each call stored. */
let stored: number[];
let notices: ChatNotice[];
let isShown: boolean;
let isInFront: boolean;
let removed: string[];
/** How often the person was told that the database can't be opened, and that the network is broken. */
let told: { retry: number; broken: number };

beforeEach(async () => {
  world = await socialWorld();
  stateStore().setItem('my.rzp', { imUrl: { trsServerUrl: world.addresses.trsServerUrl } });
  [calls, stored, notices, removed, told] = [{}, [], [], [], { retry: 0, broken: 0 }];
  isShown = isInFront = true;
  messaging = new Messaging({
    root: world.root,
    store: world.store,
    social: world.social,
    database: new Proxy(world.remote, {
      get: (target, name: keyof MessageDatabase) => (...args: unknown[]) => {
        if (name === 'insertMessages') stored.push((args[0] as unknown[]).length);
        return ((calls[name] ?? target[name]) as (...given: unknown[]) => unknown)(...args);
      },
    }),
    files: { createFolders: async () => [], remove: async (path: string) => void removed.push(path) } as never,
    transfers: {} as never,
    accessToken: () => world.account.getAT().accessToken,
    refreshToken: async () => undefined,
    openFirstPage: () => undefined,
    tell: () => undefined,
    askForRetry: async () => ++told.retry < 3,
    leave: () => undefined,
    notify: (notice) => void notices.push(notice),
    isShown: () => isShown,
    isInFront: () => isInFront,
    signedInElsewhere: () => undefined,
    networkBroken: () => void told.broken++,
  });
});
afterEach(async () => {
  vi.restoreAllMocks();
  messaging.signOut();
  for (const { handler } of people.splice(0)) handler.logout();
  await world.close();
});

const people: Person[] = [];

/** A friend of the user, signed in elsewhere. */
function friend(name: string): Person {
  const account = world.add(name);
  world.record.friends.join(world.me.id, account.id);
  return connect(account);
}

function connect({ id }: Account, options?: PersonOptions): Person {
  const { sessions } = world.record;
  const sessionId = sessions.open(id);
  const accessToken = sessions.issueToken(sessions.holder(sessionId)!);
  const person = new Person(address(), { userId: id, sessionId, accessToken, authorization: '' }, options);
  people.push(person);
  return person;
}

const address = () => new URL(world.addresses.STORE).origin;

async function signIn(account = world.me): Promise<void> {
  world.renewSession(account);
  const { id: userId, nickname: nickName, country: countryCode, site: siteId } = account;
  world.root.updateUserInfo({ userId, nickName, countryCode, siteId });
  page = new MessagingPage();
  await messaging.signIn();
}

/** The user has just signed in and opened the chat with a friend. */
async function chatWithAnn() {
  const ann = friend('Ann');
  await signIn();
  const chat = { chatType: 'chat', id: ann.userId } as const;
  await world.store.openConversation(chat);
  return { ann, chat };
}

const until = <T>(check: () => T | Promise<T>) => vi.waitFor(check, { timeout: 15_000, interval: 20 });
const history = async (id: string) =>
  (await world.database.queryMessagesBefore(id, 1000)).reverse().map(({ msg_content }) => msg_content);
const shown = () => world.store.messageList.map(({ msg_content, send_msg_status }) => [msg_content, send_msg_status]);
const numbers = (count: number, from = 1) => Array.from({ length: count }, (_, at) => String(at + from));

test('a database that can not be opened is tried again as long as the person wants', async () => {
  calls.init = async () => {
    if (told.retry === 1) calls.init = undefined;
    throw new Error('The file is in use');
  };
  // Of two sign-ins at the same time one counts.
  await Promise.all([signIn(), messaging.signIn()]);
  expect(told.retry).toBe(2);
  await until(() => expect(world.store.imLoginFlag).toBe(1));
});

test('four failed logins in a row are told once, and the next one that succeeds ends it', async () => {
  stateStore().setItem('my.rzp', { imUrl: { trsServerUrl: 'http://127.0.0.1:1' } });
  await signIn();
  await until(() => expect(told.broken).toBe(1));
  expect(world.store).toMatchObject({ isOffline: true, imConnection: 3 });
  stateStore().setItem('my.rzp', { imUrl: { trsServerUrl: world.addresses.trsServerUrl } });
  await messaging.reconnect();
  await until(() => expect(world.store).toMatchObject({ isOffline: false, imConnection: 0 }));
  expect(told.broken).toBe(1);
});

/** Whatever was to happen within this time has happened, but for what others have to answer. */
async function pass(milliseconds: number, work: () => Promise<unknown>): Promise<void> {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    await work();
    vi.advanceTimersByTime(milliseconds);
  } finally {
    vi.useRealTimers();
  }
}

/** Takes the message server's place until `end`: takes connections and never answers. */
async function silentServer() {
  const server = { asked: 0, end: () => stateStore().setItem('my.rzp', { imUrl: { trsServerUrl: world.addresses.trsServerUrl } }) };
  const silent = createServer(() => void server.asked++).listen(0, '127.0.0.1');
  onTestFinished(() => void silent.close());
  await once(silent, 'listening');
  stateStore().setItem('my.rzp', { imUrl: { trsServerUrl: `http://127.0.0.1:${(silent.address() as AddressInfo).port}` } });
  return server;
}

test('a server that takes connections and never answers is given up after a while, and at once when the person asks', async () => {
  const silent = await silentServer();
  await pass(15_000, async () => {
    await signIn();
    await vi.waitFor(() => expect(silent.asked).toBe(1));
  });
  await until(() => expect([silent.asked, world.store.isOffline]).toEqual([2, true]));
  silent.end();
  await messaging.reconnect();
  await until(() => expect(world.store.isOffline).toBe(false));
});

test('what was told as failed does not happen later, unless the person sends it again', async () => {
  const ann = friend('Ann');
  await signIn();
  const { store } = world;
  const { id } = world.record.groups.create({ name: 'Club', managerId: ann.userId, memberIds: [world.me.id] });
  const chat = { chatType: 'groupchat', id } as const;
  await store.openConversation(chat);
  await store.sendText(chat, 'first');
  await until(() => expect(ann.texts).toEqual(['first']));
  const first = store.messageList.find(({ msg_content }) => msg_content === 'first')!;
  await until(() => expect(first.send_msg_status).toBe(SEND_SUCCESS));

  page.isCut = true;
  page.cut();
  await until(() => expect(store.isOffline).toBe(true));
  await pass(5000, async () => {
    await store.recall(first.msg_id!);
    for (const text of ['deleted', 'again']) await store.sendText(chat, text, [ann.userId]);
  });
  const failed = () => store.messageList.filter(({ send_msg_status }) => send_msg_status === SEND_FAIL);
  await until(() => expect(failed().map(({ msg_content }) => msg_content)).toEqual(['deleted', 'again']));
  expect(store.recallingIds).toEqual([]);
  await store.removeMessage(failed()[0]!.msg_id!);
  page.isCut = false;
  await messaging.reconnect();
  await until(() => expect(store.isOffline).toBe(false));
  await store.sendText(chat, 'last');
  await until(() => expect(ann.texts).toEqual(['first', 'last']));
  await store.resend(failed()[0]!.msg_id!);
  await until(() => expect(ann.texts).toEqual(['first', 'last', 'again']));
  // Whom it mentions is alerted all the same.
  expect(ann.received.at(-1)).toMatchObject({ refer: `${ann.userId}|` });
});

test('what was missed comes in order and once, many messages a call, and is counted', async () => {
  const ann = friend('Ann');
  const texts = numbers(300);
  for (const text of texts) ann.send(text, world.me.id);
  await until(() => expect(ann.acknowledged.size).toBe(300));
  await signIn();
  await until(async () => expect(await history(ann.userId)).toEqual(texts));
  expect(stored.length).toBeLessThan(30);
  expect(world.store.conversationOf(ann.userId)).toMatchObject({ userName: 'Ann', lastMessage: '300', msgUnreadNum: 300 });
  expect(world.root.totalUnReadNumber).toBe(300);
  expect(notices.at(-1)).toMatchObject({ title: 'Ann', content: '300', path: `/im/messagelist/ChatView/chat/${ann.userId}` });
  expect(notices.length).toBeLessThan(30);
});

test('a message that was not stored when the program ended comes again, and only that one', async () => {
  const ann = friend('Ann');
  await signIn();
  ann.send('stored', world.me.id);
  await until(async () => expect(await history(ann.userId)).toEqual(['stored']));

  calls.insertMessages = () => new Promise(() => undefined);
  ann.send('on its way', world.me.id);
  await until(() => expect(world.store.conversationOf(ann.userId)?.lastMessage).toBe('on its way'));
  messaging.signOut();
  calls = {};
  await signIn();
  await until(async () => expect(await history(ann.userId)).toEqual(['stored', 'on its way']));
  expect(world.store.conversationOf(ann.userId)).toMatchObject({ msgUnreadNum: 2 });
});

test('messages wait for a database that can not be written, and are stored once', async () => {
  const ann = friend('Ann');
  await signIn();
  let failures = 0;
  calls.insertMessages = async (...args) => {
    failures++;
    // The second time only the answer is lost.
    if (failures === 2) await world.remote.insertMessages(...args);
    if (failures <= 2) throw new Error('The disk is full');
    return world.remote.insertMessages(...args);
  };
  for (const text of numbers(3)) ann.send(text, world.me.id);
  await until(() => expect(failures).toBeGreaterThan(2));
  await until(async () => expect(await history(ann.userId)).toEqual(numbers(3)));
  expect(world.store.conversationOf(ann.userId)?.msgUnreadNum).toBe(3);
});

test('a connection that breaks again and again loses nothing, repeats nothing and keeps the order, both ways', async () => {
  const { ann, chat } = await chatWithAnn();
  for (const text of numbers(200)) {
    ann.send(text, world.me.id);
    await world.store.sendText(chat, `my ${text}`);
    if (Number(text) % 40 === 0) page.cut();
  }
  const failed = () => world.store.messageList.filter(({ send_msg_status }) => send_msg_status === SEND_FAIL);
  await until(async () => {
    for (const { msg_id } of failed()) await world.store.resend(msg_id!);
    expect(world.store.messageList.map(({ send_msg_status }) => send_msg_status)).toEqual(Array(400).fill(SEND_SUCCESS));
  });
  const mine = numbers(200).map((text) => `my ${text}`);
  const isMine = (text: string | null) => text!.startsWith('my');
  await until(() => expect([...ann.texts].sort()).toEqual([...mine].sort()));
  const texts = await history(ann.userId);
  expect(world.store.messageList.map(({ msg_content }) => msg_content)).toEqual(texts);
  expect(texts.filter((text) => !isMine(text))).toEqual(numbers(200));
  expect(texts.filter(isMine)).toEqual(ann.texts);
}, 40_000);

test('two people on one machine see only their own', async () => {
  const [ann, other] = [friend('Ann'), world.add('other')];
  world.record.friends.join(other.id, ann.userId);
  // Missed, so that the database is asked about it.
  ann.send('for me', world.me.id);
  await until(() => expect(ann.acknowledged.size).toBe(1));
  // Still at work for the first person when the second one signs in.
  let release!: () => void;
  calls.queryMessagesByIds = async (...args) => {
    await new Promise<void>((resolve) => (release = resolve));
    return world.remote.queryMessagesByIds(...args);
  };
  await signIn();
  await until(() => expect(release).toBeDefined());
  messaging.signOut();
  calls = {};
  await signIn(other);
  release();
  ann.send('for the other', other.id);
  await until(async () => expect(await history(ann.userId)).toEqual(['for the other']));
  expect(world.store.conversationListSpec.map(({ lastMessage }) => lastMessage)).toEqual(['for the other']);

  messaging.signOut();
  await signIn();
  await until(async () => expect(await history(ann.userId)).toEqual(['for me']));
  expect(world.store.conversationListSpec.map(({ lastMessage }) => lastMessage)).toEqual(['for me']);
});

test('while the social network is silent after a start, friends write to each other, and a new name reaches it later', async () => {
  const { database, hooks, me, record, store } = world;
  const ann = friend('Ann');
  const stranger = connect(world.add('Eve'));
  await database.saveUser({ userId: ann.userId, nickName: 'Ann', isFriend: 0, relation: 0 });
  let answer!: () => void;
  const silence = new Promise<void>((resolve) => (answer = resolve));
  hooks.before = (operation) => (/^I\w+\//.test(operation) ? silence : undefined);
  record.friends.join(me.id, stranger.userId);
  await signIn();
  stranger.send('let me in', me.id);
  await until(() => expect([...stranger.acknowledged.values()]).toEqual([1]));
  ann.send('good morning', me.id);
  await until(async () => expect(await history(ann.userId)).toEqual(['good morning']));
  await store.sendText({ chatType: 'chat', id: ann.userId }, 'and to you');
  await until(() => expect(ann.texts).toEqual(['and to you']));
  expect(await store.renamePerson(await store.profileOf(ann.userId), 'Annie')).toBe(true);
  expect(store.conversationOf(ann.userId)?.userName).toBe('Annie');

  answer();
  await until(() => expect(record.friends.list(me.id, { otherSites: false }).entries).toMatchObject([{ remark: 'Annie' }, {}]));
  await until(async () => expect(await history(stranger.userId)).toContain('let me in'));
  expect(store.nameOf(ann.userId)).toBe('Annie');
});

test('who is no friend is dropped once the contacts say so; until then the message waits and others do not', async () => {
  const ann = friend('Ann');
  const eve = connect(world.add('Eve'));
  const bob = connect(world.add('Bob'));
  await signIn();
  await until(() => expect(world.store.contactList).toHaveLength(1));
  // The server lets nobody write to strangers: they were friends when they wrote, and the client doesn't know them.
  world.hooks.before = () => {
    throw new Error('down');
  };
  for (const { userId } of [eve, bob]) world.record.friends.join(world.me.id, userId);
  eve.send('let me in', world.me.id);
  bob.send('hello', world.me.id);
  await until(() => expect([eve, bob].map(({ acknowledged }) => [...acknowledged.values()])).toEqual([[1], [1]]));
  ann.send('as ever', world.me.id);
  await until(async () => expect(await history(ann.userId)).toEqual(['as ever']));
  const [mark] = await world.database.queryVersion('message');
  expect(mark).toBeDefined();

  world.record.friends.part(world.me.id, eve.userId);
  world.hooks.before = undefined;
  // The new friend's greeting may be there, too.
  await until(async () => expect(await history(bob.userId)).toContain('hello'));
  expect(await history(eve.userId)).toEqual([]);
  await until(async () => expect((await world.database.queryVersion('message'))[0]!.version).not.toBe(mark!.version));
});

test('who is known by now is heard, though a part of the contacts can not be fetched', async () => {
  const eve = connect(world.add('Eve'));
  await signIn();
  await until(() => expect(world.store.imLoginFlag).toBe(1));
  world.hooks.before = (_, { crossSite }) => {
    if (crossSite === 1) throw new Error('down');
  };
  world.record.friends.join(world.me.id, eve.userId);
  eve.send('hello', world.me.id);
  await until(async () => expect(await history(eve.userId)).toEqual(['hello']));
});

test('a recall never overtakes its message, which waited for the contacts', async () => {
  const [ann, bob] = [friend('Ann'), connect(world.add('Bob'))];
  await signIn();
  await until(() => expect(world.store.contactList).toHaveLength(1));
  let isDown = true;
  world.hooks.before = () => {
    if (isDown) throw new Error('down');
  };
  world.record.friends.join(world.me.id, bob.userId);
  const id = bob.send('oops', world.me.id);
  ann.send('one', world.me.id);
  await until(async () => expect(await history(ann.userId)).toEqual(['one']));

  // The recall comes while another message is being stored, and then the contacts.
  let release!: () => void;
  calls.insertMessages = async (...args) => {
    await new Promise<void>((resolve) => (release ??= resolve));
    return world.remote.insertMessages(...args);
  };
  ann.send('two', world.me.id);
  await until(() => expect(release).toBeDefined());
  const seq = world.record.database.prepare('SELECT seq FROM im_message WHERE id = ?').pluck().get(id) as number;
  bob.handler.retractMsg(new IM.SNSRetractMessage({ id, to: world.me.id, type: 'chat', seq }));
  await until(() => expect(page.frames.some((frame) => frame.includes(`"retracts":"${id}"`))).toBe(true));
  isDown = false;
  await until(() => expect(world.store.contactList).toHaveLength(2));
  await new Promise((resolve) => setTimeout(resolve, 100));
  calls = {};
  release();
  // The new friend's greeting may be there, too.
  await until(async () => expect(await history(bob.userId)).toContain('Bob recalled a message'));
  expect(await history(bob.userId)).not.toContain('oops');
});

test('what another device of the person has fetched comes here too, also when nothing had come before', async () => {
  const ann = friend('Ann');
  await signIn();
  await until(() => expect(world.store.imLoginFlag).toBe(1));
  await until(() => expect(page.frames.some((frame) => frame.includes('"next"'))).toBe(true));
  messaging.signOut();
  const phone = connect(world.me, { device: PHONE });
  ann.send('for both', world.me.id);
  await until(() => expect(phone.texts).toEqual(['for both']));
  await phone.settled();
  phone.handler.logout();
  await signIn();
  await until(async () => expect(await history(ann.userId)).toEqual(['for both']));
});

test('a text without an answer turns failed in the chat and in the history, and a late answer still counts', async () => {
  const { ann, chat } = await chatWithAnn();
  const both = async () => [shown().at(-1), (await world.database.queryMessagesBefore(ann.userId, 1))[0]!.send_msg_status];
  await world.store.sendText(chat, 'first');
  await until(() => expect(ann.texts).toEqual(['first']));
  page.isDeaf = true;
  await pass(5000, async () => {
    void world.store.sendText(chat, 'hello');
    expect(shown().at(-1)).toEqual(['hello', SEND_ING]);
    await vi.waitFor(() => expect(ann.texts).toEqual(['first', 'hello']));
  });
  await until(async () => expect(await both()).toEqual([['hello', SEND_FAIL], SEND_FAIL]));
  await world.store.ackMsg({ msgId: world.store.messageList[1]!.msg_id!, result: 1, seq: 0 });
  expect(await both()).toEqual([['hello', SEND_SUCCESS], SEND_SUCCESS]);
});

test('what is written before there is a connection has time until it stands', async () => {
  const ann = friend('Ann');
  const noServer = await silentServer();
  await signIn();
  const chat = { chatType: 'chat', id: ann.userId } as const;
  await world.store.openConversation(chat);
  await world.social.contacts.waittingFetchContact();
  await pass(14_000, () => world.store.sendText(chat, 'hello'));
  expect(shown()).toEqual([['hello', SEND_ING]]);
  noServer.end();
  await messaging.reconnect();
  await until(() => expect([ann.texts, shown()]).toEqual([['hello'], [['hello', SEND_SUCCESS]]]));
});

test('a text to somebody who is no friend fails with one tip, also when it is sent again', async () => {
  const eve = world.add('Eve');
  await signIn();
  await world.store.openConversation({ chatType: 'chat', id: eve.id });
  await world.store.sendText(world.store.messageWindow!, 'hello');
  const tip = [world.store.messageList[0]!.msg_id, NOT_FRIEND_TIP];
  expect(shown()).toEqual([['hello', SEND_FAIL], tip]);
  await world.store.resend(world.store.messageList[0]!.msg_id!);
  expect(shown()).toEqual([tip, ['hello', SEND_FAIL]]);
  expect(await history(eve.id)).toEqual([tip[0], 'hello']);
});

test('only who wrote a message or manages its group takes it back, and only its own file goes', async () => {
  const [ann, bob] = [friend('Ann'), friend('Bob')];
  await signIn();
  await until(() => expect(world.store.contactList).toHaveLength(2));
  const { store, database } = world;
  const file = { msgContentType: MSG_CONTENT_TYPE.FILE, msgContent: '/folder/ReceiveFile/a.pdf' };
  const row = (msgId: string, userId: string, senderId: string, chatType: number, more = {}) => ({
    msgId, userId, senderId, chatType, msgStatus: 2, msgContentType: 1, msgContent: msgId, ...more,
  });
  await database.saveGroup({ grpID: '50', grpName: 'Club', userID: bob.userId, userList: [] });
  await database.insertMessages([
    row('single', ann.userId, ann.userId, 1),
    row('group', '50', ann.userId, 2),
    row('stored file', ann.userId, ann.userId, 1, { ...file, mtsDownloadStatus: 4 }),
    row('named file', ann.userId, ann.userId, 1, { ...file, mtsDownloadStatus: 8 }),
  ]);
  const recall = async (msgId: string, by: Person, conversationId: string) => {
    await store.catchRecall({ msgId, userId: by.userId, conversationId, time: 1 });
    return (await database.queryMessage(msgId))[0]!.msg_content;
  };
  expect(await recall('single', bob, bob.userId)).toBe('single');
  expect(await recall('single', bob, ann.userId)).toBe('single');
  expect(await recall('single', ann, ann.userId)).toBe('Ann recalled a message');
  expect(await recall('group', ann, ann.userId)).toBe('group');
  expect(await recall('group', bob, '50')).toBe('Bob recalled a message');
  await recall('named file', ann, ann.userId);
  expect(removed).toEqual([]);
  await recall('stored file', ann, ann.userId);
  expect(removed).toEqual([file.msgContent]);
});

test('the user takes a text back on both sides, and can write it anew', async () => {
  const { ann, chat } = await chatWithAnn();
  await world.store.sendText(chat, 'oops');
  await until(() => expect(shown()).toEqual([['oops', SEND_SUCCESS]]));
  const id = world.store.messageList[0]!.msg_id!;
  await world.store.recall(id);
  expect(world.store.recallingIds).toEqual([id]);
  await until(() => expect(shown()).toEqual([['You recalled a message', SEND_SUCCESS]]));
  expect(world.store.recallingIds).toEqual([]);
  expect(await world.store.recalledText(id)).toBe('oops');
  expect(world.store.conversationOf(ann.userId)?.lastMessage).toBe('You recalled a message');
  await until(() => expect(ann.texts).toEqual(['oops', `-${id}`]));
});

test('what was cut off from its answers is right after the next sign-in: recalled, sent, or deleted as before', async () => {
  const { ann, chat } = await chatWithAnn();
  await world.store.sendText(chat, 'oops');
  await until(() => expect(shown()).toEqual([['oops', SEND_SUCCESS]]));
  const recalled = world.store.messageList[0]!.msg_id!;

  calls.setRevoked = calls.setSendStatus = () => new Promise(() => undefined);
  await world.store.recall(recalled);
  for (const text of ['arrived', 'deleted']) await world.store.sendText(chat, text);
  await until(() => expect(ann.texts).toEqual(['oops', `-${recalled}`, 'arrived', 'deleted']));
  await world.store.removeMessage(world.store.messageList.at(-1)!.msg_id!);
  messaging.signOut();
  calls = {};

  await signIn();
  await world.store.openConversation(chat);
  await until(() => expect(shown()).toEqual([['You recalled a message', SEND_SUCCESS], ['arrived', SEND_SUCCESS]]));
  expect(await world.store.recalledText(recalled)).toBe('oops');
  await world.store.openConversation(chat);
  expect(shown()).toEqual([['You recalled a message', SEND_SUCCESS], ['arrived', SEND_SUCCESS]]);
});

test('a group says that somebody mentioned the user until it is opened, also after another sign-in', async () => {
  const ann = friend('Ann');
  const { id } = world.record.groups.create({ name: 'Club', managerId: ann.userId, memberIds: [world.me.id] });
  await signIn();
  const text = { from: ann.userId, to: id, type: 'groupchat', body: '@me' } as const;
  ann.handler.sendMsg(new IM.SNSTextMessage({ ...text, id: 'a', refer: `${world.me.id}|` }));
  await until(() => expect([...world.store.atArr]).toEqual([id]));
  messaging.signOut();
  expect(world.store.atArr.size).toBe(0);
  await signIn();
  await until(() => expect([...world.store.atArr]).toEqual([id]));

  await world.store.openConversation({ chatType: 'groupchat', id });
  ann.handler.sendMsg(new IM.SNSTextMessage({ ...text, id: 'b', refer: `${world.me.id}|` }));
  await until(() => expect(shown().slice(-1)).toEqual([['@me', SEND_SUCCESS]]));
  expect(world.store.atArr.size).toBe(0);
  expect(await world.database.queryMentioningGroups()).toEqual([]);
});

test('a chat says once that it is encrypted, in front of all messages, and its conversation goes on showing the last one', async () => {
  vi.spyOn(IMSDK.prototype, 'initConversation').mockResolvedValue(true);
  const [ann, bob, cy] = [friend('Ann'), friend('Bob'), friend('Cy')];
  await signIn();
  for (const text of numbers(2)) ann.send(text, world.me.id);
  await until(async () => expect(await history(ann.userId)).toEqual(['', '1', '2']));
  await world.store.openConversation({ chatType: 'chat', id: ann.userId });
  ann.send('3', world.me.id);
  await until(() => expect(shown().map(([text]) => text)).toEqual(['', '1', '2', '3']));
  expect(world.store.messageList[0]!.send_msg_status).toBe(SEND_MSG_STATUS.GROUP_ENCRYPT_TIP);
  expect(world.store.conversationOf(ann.userId)?.lastMessage).toBe('3');
  // A chat that begins with this line is listed with its name.
  await world.store.openConversation({ chatType: 'chat', id: bob.userId });
  await until(() => expect(world.store.conversationOf(bob.userId)).toMatchObject({ userName: 'Bob', lastMessage: '' }));
  // One that comes after the next message isn't the last word, whoever has written.
  calls.queryTipStatuses = async (...args) => {
    await new Promise((resolve) => setTimeout(resolve, 5));
    await world.store.sendText({ chatType: 'chat', id: cy.userId }, 'hi');
    return world.remote.queryTipStatuses(...args);
  };
  await world.store.openConversation({ chatType: 'chat', id: cy.userId });
  await until(async () => expect(await history(cy.userId)).toEqual(['', 'hi']));
  expect(world.store.conversationOf(cy.userId)?.lastMessage).toBe('hi');
  const { id } = world.record.groups.create({ name: 'Club', managerId: ann.userId, memberIds: [world.me.id] });
  const isLast = (text: string) => until(() => expect(world.store.conversationOf(id)?.lastMessage).toBe(text));
  calls.queryTipStatuses = async (...args) => {
    await isLast('hello');
    return world.remote.queryTipStatuses(...args);
  };
  ann.send('hello', id, 'groupchat');
  await until(async () => expect(await history(id)).toHaveLength(3));
  await isLast('hello');
});

test('news about others in a group is told only while the window is hidden', async () => {
  const ann = friend('Ann');
  const { groups } = world.record;
  const { id } = groups.create({ name: 'Club', managerId: ann.userId, memberIds: [world.me.id] });
  await signIn();
  const join = async (name: string) => {
    groups.add(id, ann.userId, [world.add(name).id]);
    // It is told once it is stored.
    await until(async () => expect((await history(id)).at(-1)).toContain(name));
  };
  const aboutMe = 'Ann invited you to join the group';
  await until(() => expect(notices.map(({ content }) => content)).toEqual([aboutMe]));
  isInFront = false;
  await join('Bo');
  isShown = false;
  await join('Cy');
  expect(notices.map(({ content }) => content)).toEqual([aboutMe, 'Ann invited Cy to join the group']);
});

test('a group that the user dismisses goes with its messages; one that somebody else dismisses stays', async () => {
  const ann = friend('Ann');
  await signIn();
  const { groups } = world.record;
  const own = groups.create({ name: 'Club', managerId: world.me.id, memberIds: [ann.userId] });
  const other = groups.create({ name: 'Club', managerId: ann.userId, memberIds: [world.me.id] });
  for (const { id } of [own, other]) ann.send('hello', id, 'groupchat');
  await until(() => expect(world.store.conversationListSpec.map(({ lastMessage }) => lastMessage)).toEqual(['hello', 'hello']));
  groups.dismiss(own.id, world.me.id);
  groups.dismiss(other.id, ann.userId);
  await until(() =>
    expect(world.store.conversationListSpec.map(({ userId, lastMessage }) => [userId, lastMessage])).toEqual([
      [other.id, 'This group has been disbanded'],
    ]),
  );
  expect(await history(own.id)).toEqual([]);
});

test('a group that the user leaves stays away, whether its last notice comes before the answer or after it', async () => {
  const ann = friend('Ann');
  await signIn();
  const { hooks, me, record, store } = world;
  const join = async () => {
    const { id } = record.groups.create({ name: 'Club', managerId: ann.userId, memberIds: [me.id] });
    await until(async () => expect(await history(id)).not.toEqual([]));
    return id;
  };
  const isAway = async (text: string) => {
    // Comes after the notice.
    ann.send(text, me.id);
    await until(() => expect(store.conversationOf(ann.userId)?.lastMessage).toBe(text));
    expect(store.conversationListSpec.map(({ lastMessage }) => lastMessage)).toEqual([text]);
  };

  const first = await join();
  let release: (() => void) | undefined;
  hooks.before = async (operation) => {
    if (operation !== 'IGroup/quitGroup') return undefined;
    // A group has no name here before its data have come, and once they are deleted.
    store.changeConversation(first, { userName: '' });
    calls.queryGroup = async (...args) => {
      await new Promise<void>((resolve) => (release = resolve));
      return world.remote.queryGroup(...args);
    };
    record.groups.remove(first, me.id, [me.id]);
    await until(() => expect(release).toBeDefined());
    return { resultCode: 0 };
  };
  expect(await store.leaveGroup(first)).toBe(true);
  calls = {};
  release!();
  await isAway('before');

  hooks.before = undefined;
  const second = await join();
  hooks.before = (operation) => {
    if (operation === 'IGroup/getGroupInfo') throw new Error('down');
    return operation === 'IGroup/quitGroup' && { resultCode: 0 };
  };
  expect(await store.leaveGroup(second)).toBe(true);
  record.groups.remove(second, me.id, [me.id]);
  await isAway('after');
});

test('whoever hands a group over, on whichever device, no longer sees who wants to join', async () => {
  const [ann, bob] = [friend('Ann'), friend('Bob')];
  await signIn();
  const { groupRequests, groups } = world.record;
  const { id } = groups.create({ name: 'Club', managerId: world.me.id, memberIds: [ann.userId] });
  groups.change(id, world.me.id, { needsApproval: true });
  groupRequests.apply(groups.get(id)!, bob.userId, 0);
  await until(() => expect(world.store.newGroupNotifyList).toHaveLength(1));
  groups.change(id, world.me.id, { managerId: ann.userId });
  await until(() => expect(world.store.newGroupNotifyList).toEqual([]));
});

test('a group whose data can not be had can be written to, and gets its name and members later, also after a restart', async () => {
  const ann = friend('Ann');
  await signIn();
  await until(() => expect(world.store.contactList).toHaveLength(1));
  const down = (operation: string) => {
    if (operation === 'IGroup/getGroupInfo') throw new Error('down');
  };
  const { groups } = world.record;
  const open = async (name: string) => {
    world.hooks.before = down;
    const { id } = groups.create({ name, managerId: ann.userId, memberIds: [world.me.id] });
    ann.send('hello', id, 'groupchat');
    await until(() => expect(world.store.conversationOf(id)?.lastMessage).toBe('hello'));
    await world.store.openConversation({ chatType: 'groupchat', id });
    expect(world.store.currentGroup).toMatchObject({ group_name: '', group_state: 0 });
    return id;
  };
  const isRight = async (id: string, name: string) => {
    await until(() => expect(world.store.conversationOf(id)).toMatchObject({ userName: name, grpName: name }));
    await until(() => expect(world.store.currentGroup).toMatchObject({ group_name: name, group_state: 0 }));
    expect(world.store.currentGroup.chatMembers.map(({ nick_name }) => nick_name)).toEqual(['Ann', 'me']);
  };
  const first = await open('Club');
  world.hooks.before = undefined;
  await isRight(first, 'Club');

  const second = await open('Choir');
  messaging.signOut();
  world.hooks.before = undefined;
  await signIn();
  await until(() => expect(world.store.conversationOf(second)?.userName).toBe('Choir'));
  await world.store.openConversation({ chatType: 'groupchat', id: second });
  await isRight(second, 'Choir');
});

test('who joins or leaves a group does so for the others too, though the server can not be asked at the time', async () => {
  const [ann, bob, cy] = [friend('Ann'), friend('Bob'), friend('Cy')];
  await signIn();
  const { groups } = world.record;
  const { id } = groups.create({ name: '', managerId: ann.userId, memberIds: [world.me.id, bob.userId] });
  // Named after its members, in the order in which they joined.
  const isNamed = (...names: string[]) =>
    until(() => expect(world.store.conversationOf(id)?.userName?.split(', ').sort()).toEqual(names));
  await isNamed('Ann', 'Bob', 'me');
  await world.store.readGroupFaces(id);
  await world.store.openConversation({ chatType: 'groupchat', id });
  const members = () => [world.store.currentGroup.chatMembers.length, world.store.groupFaces.get(id)!.length];

  groups.add(id, ann.userId, [cy.userId]);
  await isNamed('Ann', 'Bob', 'Cy', 'me');
  await until(() => expect(members()).toEqual([4, 4]));
  expect(world.store.currentGroup.group_name).toContain('Cy');

  const state = () => world.store.currentGroup.group_state;
  groups.remove(id, ann.userId, [world.me.id]);
  await until(() => expect(state()).toBe(1));
  groups.add(id, ann.userId, [world.me.id]);
  await until(() => expect([state(), ...members()]).toEqual([0, 4, 4]));

  world.hooks.before = (operation) => {
    if (operation.startsWith('IGroup/')) throw new Error('down');
  };
  groups.remove(id, ann.userId, [bob.userId, cy.userId]);
  await until(() => expect(world.store.conversationOf(id)?.lastMessage).toContain('removed'));
  messaging.signOut();
  world.hooks.before = undefined;
  await signIn();
  await isNamed('Ann', 'me');
  expect(await world.database.queryMembers(id)).toHaveLength(2);
});

test('who joins a team of the user and writes at once is heard', async () => {
  const ann = friend('Ann');
  const eve = connect(world.add('Eve'));
  const { groups } = world.record;
  const { id } = groups.create({ name: 'Team', managerId: ann.userId, memberIds: [world.me.id], tags: 5 });
  await signIn();
  await until(() => expect(world.store.teamMemberIds).toEqual([ann.userId]));
  groups.add(id, ann.userId, [eve.userId]);
  eve.send('hello', world.me.id);
  await until(async () => expect(await history(eve.userId)).toEqual(['hello']));
});

test('a group is kept until the server has taken it out of the kept ones', async () => {
  const ann = friend('Ann');
  await signIn();
  const { groups } = world.record;
  const { id } = groups.create({ name: 'Club', managerId: ann.userId, memberIds: [world.me.id] });
  groups.setOwnSettings(id, world.me.id, { setFlags: '1001' });
  await world.social.groups.getUserGrpList();
  world.hooks.before = (operation) => {
    if (operation === 'IGroup/updateUserGrpSettings') throw new Error('refused');
  };
  expect([await world.store.keepGroup(id, false), await world.store.isMyGroup(id)]).toEqual([false, true]);
  world.hooks.before = undefined;
  expect([await world.store.keepGroup(id, false), await world.store.isMyGroup(id)]).toEqual([true, false]);
  expect(groups.ownSettings(id, world.me.id)!.setFlags).toBe('1000');
});
