import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { eventBus } from '@/framework/common/events';
import type { Account } from '../../../../service/record';
import { socialWorld } from '../../testing';
import { isOpen } from './friendNotify';

const NOTICES = 'IFriend/getFrdNotifyList';
const REPLY = 'IFriend/replyAddFrd';
const PROFILE = 'ISNS/getOtherUserInfo';

let world: Awaited<ReturnType<typeof socialWorld>>;
beforeEach(async () => {
  world = await socialWorld();
  await world.social.login();
  world.forget();
});
afterEach(() => world.close());

const notify = (notices: object) =>
  eventBus.emit('receivedPushNotify', { type: 'sns', params: { msgContent: JSON.stringify(notices) } });

/** Somebody asks the user, whose client hears of it. */
async function asked(person: Account, verifyNote: string) {
  const { askAs, me, social, store } = world;
  await askAs(person, 'IFriend/addFriendV2', { frdUID: me.id, verifyNote });
  await social.friendNotify.getUnreadNum();
  notify({ FriendInvatationNotify: {} });
  await vi.waitFor(() => expect(store.newFriendInviteList[0]).toMatchObject({ frdId: person.id, note: verifyNote }));
  return store.newFriendInviteList[0]!;
}

/** As the next start does it: all requests come anew. */
async function fetchAgain() {
  const { social, store } = world;
  store.updateLastUpdateTime(Object.fromEntries(Object.keys(store.lastUpdateTime).map((site) => [site, ''])));
  await social.friendNotifySync.getFrdNotifyAsync();
  return store.newFriendInviteList;
}

test.each(['DE', 'BR'])('who asks from %s and gets a yes is a friend with a chat, and stays answered', async (country) => {
  const { add, asked: bodies, database, me, record, social, store } = world;
  const ada = add('Ada', country);
  await asked(ada, 'Hello');
  const request = await asked(ada, 'It is me, Ada');
  expect([store.newFriendInviteList.length, store.unreadFrdInviteNumber, isOpen(request)]).toEqual([1, 1, true]);
  expect(bodies(NOTICES).some(({ frdrCY }) => frdrCY === 'BR')).toBe(country === 'BR');

  await store.renamePerson(await store.profileOf(ada.id), 'Addie');
  await social.friendRequests.accept(request);
  expect(bodies(REPLY)).toMatchObject([country === 'BR' ? { frdrCY: 'BR', frdSiteID: 5, userrCY: 'DE' } : { reply: 1 }]);
  expect(world.told).toEqual(['Added successfully.']);
  expect(store.contactList).toMatchObject([{ frdUID: ada.id, remarkName: 'Addie' }]);
  expect(store.conversationListSpec).toMatchObject([{ userName: 'Addie', lastMessage: 'It is me, Ada' }]);
  expect(record.friends.list(me.id, { otherSites: country === 'BR' }).entries).toMatchObject([{ remark: 'Addie' }]);
  await social.newFriends.fetch();
  const [answered] = await fetchAgain();
  expect([isOpen(answered!), store.unreadFrdInviteNumber]).toEqual([false, 0]);
  expect(await database.queryMessagesBefore(ada.id, 9)).toHaveLength(1);
});

test.each([
  [2, 'Too many contact requests.'],
  [3, 'This user has reached their contact limit.'],
  [4, "You've reached your contact limit."],
  [undefined, 'Unable to add.'],
])('a yes that ends with %s leaves the request open', async (result, text) => {
  const { add, hooks, store, told } = world;
  const request = await asked(add('Ada'), 'Hello');
  hooks.before = (operation) =>
    operation === REPLY && (result ? { resultCode: 0, ReplyAddFrdRsp: { result } } : { resultCode: 1001 });
  await store.acceptRequest(request);
  expect(told).toEqual([text]);
  const [again] = await fetchAgain();
  expect([isOpen(again!), store.unreadFrdInviteNumber]).toEqual([true, result ? 0 : 1]);
  expect(store.contactList).toEqual([]);

  hooks.before = undefined;
  await store.acceptRequest(again!);
  expect(store.contactList).toHaveLength(1);
});

test('a request that was deleted is gone for good, or stays while the server can’t be told; a newer one shows', async () => {
  const { add, hooks, store, told } = world;
  const ada = add('Ada');
  const request = await asked(ada, 'Hello');
  hooks.before = () => Promise.reject(new Error('Down'));
  await store.dismissRequest(request);
  expect([store.newFriendInviteList.length, told.at(-1)]).toEqual([1, 'Operation failed. Try again later.']);
  hooks.before = undefined;
  await store.dismissRequest(request);
  expect([store.newFriendInviteList, await fetchAgain(), store.unreadFrdInviteNumber]).toEqual([[], [], 0]);
  await asked(ada, 'Hello');
  expect(await fetchAgain()).toHaveLength(1);
});

test('a search says why there is nobody', async () => {
  const { add, hooks, me, record, store } = world;
  record.accounts.change(add('kid').id, { ageGroup: 1 });
  const far = add('far', 'BR');
  expect(await store.findPerson(' ')).toBe('Enter a phone number, email address, or QUANDOR ID first.');
  expect(await store.findPerson('nobody')).toBe('User does not exist');
  expect(await store.findPerson('kid')).toBe('User does not exist');
  expect(await store.findPerson(me.name)).toBe("You can't add yourself");
  expect(await store.findPerson('far')).toMatchObject({ userId: far.id, siteId: 5, nationalCode: 'BR' });
  hooks.before = (_, { rCY }) => rCY === 'BR' && { resultCode: 0 };
  expect(await store.findPerson('far')).toBe('User does not exist');
  hooks.before = () => Promise.reject(new Error('Down'));
  expect(await store.findPerson('far')).toBe('Network error. Check your network settings.');
});

test.each([
  [{ resultCode: 1026 }, false, 'Cannot contain restricted words.'],
  [{ resultCode: 1025 }, false, 'Wait a moment before trying again.'],
  [{ resultCode: 1001 }, false, 'Operation failed. Try again later.'],
  [undefined, false, 'Network error. Check your network settings.'],
  [{ resultCode: 0, AddFriendV2Rsp: { result: 4 } }, true, 'This user has reached their contact limit.'],
  [{ resultCode: 0, AddFriendV2Rsp: { result: 6 } }, true, 'Unable to add user. Ada has added you to their blocklist.'],
])('a request that ends with %o', async (answer, isOver, text) => {
  const { add, hooks, store, told } = world;
  add('Ada');
  const ada = await store.findPerson('Ada');
  if (typeof ada === 'string') throw new Error(ada);
  hooks.before = () => answer ?? Promise.reject(new Error('Down'));
  expect(await store.sendRequest(ada, 'Hello')).toBe(isOver);
  expect(told.at(-1)).toBe(text);
  expect(store.contactList).toEqual([]);
});

test('a name that the server refuses changes nothing; one that it takes shows everywhere, until it is cleared', async () => {
  const { add, hooks, me, record, social, store, told } = world;
  const { id } = add('Ada');
  record.friends.join(me.id, id);
  await social.newFriends.fetch();
  const group = record.groups.create({ name: '', managerId: id, memberIds: [me.id] });
  record.groups.rename(group.id, id, 'Captain');
  await store.fetchGroup(group.id);
  const shown = async () => [store.contactList[0]!.remarkName, store.conversationOf(id)?.userName, await social.groupService.getGroupName(group.id)];
  const ada = await store.profileOf(id);
  for (const answer of [() => ({ resultCode: 1001 }), () => Promise.reject(new Error('Down'))]) {
    hooks.before = answer;
    expect(await store.renamePerson(ada, 'Addie')).toBe(false);
    expect(told.at(-1)).toBe('Operation failed. Try again later.');
    expect(await shown()).toEqual(['', 'Ada', 'Captain, me']);
  }
  hooks.before = undefined;
  await store.renamePerson(ada, 'Addie');
  await social.contacts.showStored();
  expect(await shown()).toEqual(['Addie', 'Addie', 'Addie, me']);
  await store.fetchGroup(group.id);
  await store.renamePerson(ada, '');
  expect(await shown()).toEqual(['', 'Ada', 'Captain, me']);
});

/** What the user does at a moment that lasts only a little while. */
const meanwhile = (work: Promise<unknown>) => Promise.race([work, new Promise((resolve) => setTimeout(resolve, 100))]);

test.each(['saveUsers', 'setFriendNotify'])('a name given at the %s of a new friend stays, here and at the server', async (moment) => {
  const { add, hooks, me, record, social, store } = world;
  const { id } = add('Ada');
  const ada = await store.profileOf(id);
  let renamed: Promise<boolean> | undefined;
  hooks.beforeCall = (name) => {
    if (name !== moment || renamed) return;
    renamed = store.renamePerson(ada, 'Addie');
    return meanwhile(renamed);
  };
  record.friends.join(me.id, id);
  await social.newFriends.fetch();
  await renamed;
  await social.contacts.showStored();
  expect([store.contactList[0]!.remarkName, store.conversationOf(id)?.userName]).toEqual(['Addie', 'Addie']);
  await vi.waitFor(() => expect(record.friends.list(me.id, { otherSites: false }).entries).toMatchObject([{ remark: 'Addie' }]));
});

test('a name that the server could not be told outlives the session, whatever the friend changes meanwhile', async () => {
  const { add, database, hooks, me, record, signIn, social, store } = world;
  const { id } = add('Ada');
  record.friends.join(me.id, id);
  await social.newFriends.fetch();
  social.logout();
  hooks.before = () => Promise.reject(new Error('Down'));
  await store.renamePerson(await store.profileOf(id), 'Addie');
  await vi.waitFor(async () => expect(await database.queryVersion('unnamed_friends')).toMatchObject([{ version: JSON.stringify([id]) }]));
  social.logout();

  record.accounts.change(id, { nickname: 'Ada B' });
  hooks.before = undefined;
  await signIn(me);
  await social.login();
  expect(store.contactList).toMatchObject([{ nickName: 'Ada B', remarkName: 'Addie' }]);
  await vi.waitFor(() => expect(record.friends.list(me.id, { otherSites: false }).entries).toMatchObject([{ remark: 'Addie' }]));
});

test('what friends are called since the last session shows in the list of chats, too', async () => {
  const { add, me, record, signIn, social, store } = world;
  const [ada, bo] = ['Ada', 'Bo'].map((name) => add(name).id) as [string, string];
  for (const id of [ada, bo]) record.friends.join(me.id, id);
  await social.newFriends.fetch();
  social.logout();
  store.end();
  record.friends.remark(me.id, ada, 'Addie');
  record.accounts.change(bo, { nickname: 'Bob' });
  await signIn(me);
  await social.showStored();
  await social.login();
  expect([ada, bo].map((id) => store.conversationOf(id)?.userName)).toEqual(['Addie', 'Bob']);
});

test('a name given while somebody’s profile is on its way stays', async () => {
  const { add, hooks, store } = world;
  const { id } = add('Ada');
  hooks.before = async (operation) => {
    if (operation === PROFILE) await store.renamePerson(await store.profileOf(id), 'Addie');
  };
  await store.refreshProfile(id);
  expect(store.nameOf(id)).toBe('Addie');
});

test('a friend is removed only if the server does it; who is none any more counts as removed', async () => {
  const { add, hooks, me, record, social, store, told } = world;
  const { id } = add('Ada');
  record.friends.join(me.id, id);
  await social.newFriends.fetch();
  const ada = await store.profileOf(id);
  hooks.before = () => ({ resultCode: 1001, CException: { errorDesc: 'Not now' } });
  expect(await store.removeFriend(ada)).toBe(false);
  expect([store.contactList.length, told.at(-1)]).toEqual([1, 'Not now']);
  hooks.before = () => ({ resultCode: 1007 });
  expect(await store.removeFriend(ada)).toBe(true);
  expect([store.contactList, store.conversationListSpec, told.at(-1)]).toEqual([[], [], 'Deleted successfully.']);
});
