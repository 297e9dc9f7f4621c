import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { eventBus } from '@/framework/common/events';
import type { Account } from '../../../../service/record';
import { socialWorld } from '../../testing';

const LOGIN = 'ISNS/LoginSNS';
const FRIENDS = 'IFriend/getUserFrdInfoList';
const GROUPS = 'IGroup/GetUserGrpList';

let world: Awaited<ReturnType<typeof socialWorld>>;
beforeEach(async () => void (world = await socialWorld()));
afterEach(() => world.close());

function befriend(count: number, country?: string): Account[] {
  const { add, me, record } = world;
  const people = Array.from({ length: count }, (_, at) => add(`${country ?? ''}friend${at}`, country));
  record.changes.run(() => people.forEach(({ id }) => record.friends.join(me.id, id)));
  return people;
}

const notify = (notices: object) =>
  eventBus.emit('receivedPushNotify', { type: 'sns', params: { msgContent: JSON.stringify(notices) } });

test('250 friends arrive in three pages, though the session expires in between: one login heals it', async () => {
  const { asked, database, forget, hooks, me, renewSession, social, store } = world;
  befriend(250);
  await social.login();
  await database.setVersion('contact_oldVersion', '');
  forget();

  hooks.before = (operation, { fromSeq }) => {
    if (operation !== FRIENDS || fromSeq !== 100) return;
    hooks.before = undefined;
    renewSession(me);
  };
  expect(await social.contacts.syncContacts()).toBe(true);
  expect(asked(LOGIN)).toHaveLength(1);
  const pages = asked(FRIENDS).filter(({ crossSite }) => crossSite === 0);
  expect(pages.map(({ fromSeq }) => fromSeq)).toEqual([0, 100, 100, 200]);
  expect(new Set(pages.slice(1).map(({ newVersion }) => newVersion))).toEqual(new Set([250]));
  expect(store.contactList).toHaveLength(250);
  expect(await database.getVersion('contact_oldVersion')).toBe('250');
});

test('a page that fails leaves the version where it was, and nothing else is lost', async () => {
  const { asked, database, forget, hooks, me, record, social, store } = world;
  const [first] = befriend(120);
  await database.saveUser({ userId: first!.id, isFriend: 0, blackList: 1 });
  hooks.before = (_, { fromSeq }) => {
    if (fromSeq === 100) throw new Error('Out of order');
  };
  expect(await social.contacts.syncContacts()).toBe(false);
  expect(store.contactList).toHaveLength(100);
  expect(await database.getVersion('contact_oldVersion')).toBe('');

  hooks.before = undefined;
  expect(await social.contacts.syncContacts()).toBe(true);
  expect(store.contactList).toHaveLength(120);
  expect(await database.queryUsersByIds([first!.id])).toMatchObject([
    { is_friend: 0, black_list_state: 1, nick_name: 'friend0' },
  ]);

  record.friends.remark(me.id, first!.id, 'Flo');
  forget();
  await social.contacts.syncContacts();
  expect(asked(FRIENDS)[0]).toMatchObject({ oldVersion: '120', userID: me.id });
  expect(store.contactList).toContainEqual(expect.objectContaining({ frdUID: first!.id, remarkName: 'Flo' }));
});

test('friends of other sites are described by their own, ten at a time', async () => {
  const { asked, database, forget, hooks, social, store } = world;
  befriend(1);
  befriend(12, 'BR');
  befriend(1, 'CN');
  const LOOKUP = 'ISNS/getOtherUserInfo';
  hooks.before = (operation) => {
    if (operation === LOOKUP) throw new Error('Out of order');
  };
  expect(await social.contacts.syncContacts()).toBe(false);
  expect(await database.getVersion('contact_RCY')).toBe('');
  hooks.before = undefined;
  forget();
  expect(await social.contacts.syncContacts()).toBe(true);
  const lookups = asked(LOOKUP).map(({ otherUserList }) => otherUserList as { rCY: string }[]);
  expect(lookups.map((list) => [list[0]!.rCY, list.length])).toEqual([
    ['BR', 10],
    ['BR', 2],
    ['CN', 1],
  ]);
  expect(store.contactList).toHaveLength(14);
  expect(await database.getVersion('contact_RCY')).toBe('14');
});

test('what one user asked for never reaches the next one', async () => {
  const { add, database, hooks, signIn, social, store } = world;
  befriend(120);
  const other = add('other');
  hooks.before = async (_, { fromSeq }) => {
    if (fromSeq !== 100) return;
    hooks.before = undefined;
    social.logout();
    store.setContactList([]);
    await signIn(other);
  };
  expect(await social.contacts.syncContacts()).toBe(false);
  expect(await database.queryAllUsers()).toEqual([]);
  expect(store.contactList).toEqual([]);
});

test('requests that meet an expired session together share one login; one that is refused fails them all', async () => {
  const { account, asked, forget, hooks, me, record, renewSession, social } = world;
  await social.login();
  const five = () => Promise.allSettled(Array.from({ length: 5 }, () => social.sns.ask('IFriend/getUserSNSInfo')));
  const outcomes = async () =>
    (await five()).map((outcome) => (outcome.status === 'fulfilled' ? 'answered' : outcome.reason.message));

  renewSession(me);
  forget();
  expect(await outcomes()).toEqual(Array(5).fill('answered'));
  expect(asked(LOGIN)).toHaveLength(1);

  record.sessions.endAll(me.id);
  forget();
  expect(await outcomes()).toEqual(Array(5).fill('1002'));
  expect(asked(LOGIN)).toHaveLength(3);

  hooks.before = (operation) => operation === LOGIN && record.sessions.endAll(me.id);
  account.setAccountInfo({ accessToken: '' });
  await outcomes();
  forget();
  expect(await outcomes()).toEqual(Array(5).fill('Current Limiting'));
  expect(asked(LOGIN)).toEqual([]);
});

test('without a session the stored friends count, and nobody waits for ever', async () => {
  const { database, me, record, root, social, store } = world;
  await database.saveUser({ userId: '5', nickName: 'Ada', isFriend: 0 });
  record.sessions.endAll(me.id);
  await social.login();
  await social.contacts.waittingFetchContact();
  expect(store.contactList).toMatchObject([{ frdUID: '5', nickName: 'Ada' }]);
  expect(root.snsCookie).toBe('');
});

test('a friend who goes takes the conversation along; another one opens only where the user has deleted it', async () => {
  const { database, me, record, router, social, store } = world;
  const [ada, bo, cy] = befriend(3).map(({ id }) => id) as [string, string, string];
  await social.contacts.syncContacts();
  store.updateConversationListSpec({ userId: 'assistant', chatType: 3, msgUnreadNum: 0 });
  for (const userId of [cy, bo, ada]) store.updateConversationListSpec({ userId, chatType: 1, msgUnreadNum: 0 });
  await database.insertMessage({ userId: bo, msgId: '1', chatType: 1 });
  const open = async (userId: string) => {
    store.saveSelectConversationItem({ chatType: 1, userId });
    await router.push(`/chat/chat/${userId}`);
  };
  const listed = () => store.conversationListSpec.map(({ userId }) => userId);

  await open(bo);
  record.friends.part(me.id, bo);
  await social.contacts.syncContacts();
  expect(store.contactList.map(({ frdUID }) => frdUID)).toEqual([ada, cy]);
  expect(listed()).toEqual([ada, cy, 'assistant']);
  expect(await database.queryMessagesBefore(bo, 9)).toEqual([]);
  expect([store.selectConversationItem, router.currentRoute.value.name]).toEqual([null, 'imsNoMessage']);

  // The server's notice comes before its answer.
  await open(cy);
  world.hooks.before = async (operation) => {
    if (operation !== 'IFriend/delFriend') return;
    world.hooks.before = undefined;
    record.friends.part(me.id, cy);
    await social.contacts.syncContacts();
  };
  await store.removeFriend({ userId: cy, nickName: '', remarkName: '', picture: '' });
  expect(listed()).toEqual([ada, 'assistant']);
  expect(store.selectConversationItem).toEqual({ chatType: 1, userId: ada });
  expect(router.currentRoute.value.params).toEqual({ chatType: 'chat', id: ada });
});

test('a new friend shows as a conversation with a greeting; those of the first list do not', async () => {
  const { add, database, me, record, social, store } = world;
  befriend(2);
  notify({ FriendListChangeNotify: {} });
  await vi.waitFor(() => expect(store.contactList).toHaveLength(2));
  await social.contacts.syncContacts();
  expect(store.conversationListSpec).toEqual([]);

  const { id } = add('Nia');
  record.friends.join(id, me.id);
  notify({ Unknown: 1, FriendListChangeNotify: {} });
  await vi.waitFor(async () => expect(await database.queryMessagesBefore(id, 9)).toHaveLength(1));
  const text = 'We can start chatting now.';
  expect(store.conversationListSpec).toMatchObject([
    { userId: id, userName: 'Nia', msgUnreadNum: 1, lastMessage: text },
  ]);
});

test('what a notice tells is fetched again until the server answers, also after a restart, and disturbs nobody', async () => {
  const { add, database, hooks, me, record, social, store, told } = world;
  const [ada] = befriend(1);
  await social.contacts.syncContacts();
  const nia = add('Nia');
  record.friends.join(nia.id, me.id);
  record.accounts.change(ada!.id, { nickname: 'Ada Ray' });
  hooks.before = () => new Error('away');
  world.forget();
  notify({ FriendListChangeNotify: {}, UserInfoChangeNotify: { UID: ada!.id } });
  await vi.waitFor(async () => expect((await database.queryVersion('push_notices'))[0]?.version).toMatch(/FriendList.*UserInfo|UserInfo.*FriendList/));
  social.logout();
  hooks.before = undefined;
  await social.login();
  await vi.waitFor(() => expect(store.conversationListSpec).toMatchObject([{ userId: nia.id, msgUnreadNum: 1 }]));
  await vi.waitFor(() => expect(store.nameOf(ada!.id)).toBe('Ada Ray'));
  await vi.waitFor(async () => expect((await database.queryVersion('push_notices'))[0]?.version).toBe('[]'));
  expect(told).toEqual([]);
});

test.each([
  ['a lost request', () => new Error('away')],
  ['a session that could not be renewed', (operation: string) => (operation === 'ISNS/LoginSNS' ? new Error('away') : { resultCode: 1002 })],
])('what the user has called somebody before they were friends reaches the server, also after %s', async (_, fail) => {
  const { add, asked, hooks, me, record, social, store } = world;
  const { id } = add('Nia');
  await social.friendSettings.keepRemark({ userId: id, nickName: 'Nia', remarkName: '', picture: '' }, 'Nia (choir)');
  befriend(1);
  await social.contacts.syncContacts();
  const names = () => asked('IFriend/updateUserFrdSettings').map(({ remarkName }) => remarkName);
  hooks.before = (operation) => /updateUserFrdSettings|LoginSNS/.test(operation) && fail(operation);
  record.friends.join(id, me.id);
  notify({ FriendListChangeNotify: {} });
  await vi.waitFor(() => expect(store.conversationListSpec).toMatchObject([{ userName: 'Nia (choir)' }]));
  const lost = names().length;
  hooks.before = undefined;
  social.logout();
  await social.login();
  await vi.waitFor(() => expect(names()[lost]).toBe('Nia (choir)'));
});

test('notices of blocks, groups and profiles bring the stored ones in step', async () => {
  const { database, me, record, root, social, store } = world;
  const [ada] = befriend(1);
  await social.contacts.syncContacts();
  const { id: groupId } = record.groups.create({ name: 'Team', managerId: me.id, memberIds: [ada!.id], tags: 5 });
  await social.groups.getUserGrpList();

  notify({ BlackListNotify: { sUID: ada!.id, rUID: ada!.id, type: 0 } });
  notify({ BlackListNotify: { sUID: Number(me.id), rUID: Number(ada!.id), type: 0 } });
  await vi.waitFor(async () =>
    expect(await database.queryUsersByIds([ada!.id])).toMatchObject([{ black_list_state: 1 }]),
  );
  // By now they may be unblocked again.
  expect(record.friends.hasBlocked(me.id, ada!.id)).toBe(false);

  record.groups.change(groupId, me.id, { managerId: ada!.id });
  notify({ GroupInfoChangeNotify: { grpID: Number(groupId) } });
  await vi.waitFor(async () =>
    expect(await database.queryGroup(groupId)).toMatchObject([{ manager_id: ada!.id, group_name: 'Team' }]),
  );

  record.accounts.change(me.id, { nickname: 'Maxi' });
  record.accounts.change(ada!.id, { nickname: 'Adele' });
  notify({ UserInfoChangeNotify: { UID: Number(me.id) } });
  notify({ UserInfoChangeNotify: { UID: Number(ada!.id) } });
  await vi.waitFor(() => expect(store.contactList).toMatchObject([{ nickName: 'Adele' }]));
  await vi.waitFor(() => expect(root.userInfo.nickName).toBe('Maxi'));
  expect(await database.queryUserName(ada!.id)).toMatchObject([{ nick_name: 'Adele' }]);
});

test('teams and saved chat groups are listed with their members; one that can not be read comes with the next try', async () => {
  const { asked, database, forget, hooks, me, record, social, store } = world;
  const people = befriend(120).map(({ id }) => id);
  const make = (name: string, memberIds: string[], tags = 0) =>
    record.groups.create({ name, managerId: people[0]!, memberIds: [...memberIds, me.id], tags }).id;
  const team = make('Team', people.slice(1), 5);
  const saved = make('', people.slice(1, 3));
  make('Chat', []);
  record.groups.setOwnSettings(saved, me.id, { setFlags: '1001' });
  hooks.before = (operation, { fromSeq }) => {
    if (operation === 'IGroup/getGrpMemberList' && fromSeq === 100) throw new Error('Out of order');
  };
  await social.groups.getUserGrpList();
  expect(await database.getVersion('group_version')).toBe('');
  hooks.before = undefined;

  await social.groups.getUserGrpList();
  expect(new Map(store.groupList.map(({ grpID, grpName }) => [grpID, grpName]))).toEqual(
    new Map([
      [team, 'Team'],
      [saved, 'friend0, friend1, friend2, me'],
    ]),
  );
  expect(await database.queryMembers(team)).toHaveLength(121);
  expect(store.teamMemberIds).toHaveLength(120);
  expect(await database.getVersion('group_version')).not.toBe('');
  const [manager, ...others] = await social.members.getContactMemberListRCY(saved);
  expect([manager?.nick_name, others.length]).toEqual(['friend0', 3]);

  record.groups.remove(team, people[0]!, [me.id]);
  store.currentGroup = { ...store.currentGroup, group_id: team };
  forget();
  await social.groups.getUserGrpList();
  expect(asked(GROUPS)).toHaveLength(1);
  expect(store.groupList.map(({ grpID }) => grpID)).toEqual([saved]);
  expect(store.currentGroup.group_state).toBe(1);
  expect(await social.groupService.ensureGroup('77')).toBe(false);
});

test('an older answer about a group never undoes a newer one, nor what the user chose meanwhile', async () => {
  const { database, hooks, me, record, social } = world;
  const [ada] = befriend(1);
  const { id } = record.groups.create({ name: 'Old', managerId: ada!.id, memberIds: [me.id] });
  await social.groupService.ensureGroup(id);
  await database.setSaveToGroupMode(id, 1);

  let release!: () => void;
  hooks.before = async (operation) => {
    if (operation !== 'IGroup/getGrpMemberList') return;
    hooks.before = undefined;
    await new Promise<void>((resolve) => (release = resolve));
  };
  const older = social.members.syncGroup(id);
  await vi.waitFor(() => expect(release).toBeDefined());
  record.groups.change(id, ada!.id, { name: 'New' });
  await database.setSaveToGroupMode(id, 0);
  const newer = social.members.syncGroup(id);
  // Side by side, the newer one would end first.
  await Promise.race([newer, new Promise((resolve) => setTimeout(resolve, 200))]);
  release();
  expect(await Promise.all([older, newer])).toEqual(['stored', 'stored']);
  expect(await database.queryGroup(id)).toMatchObject([{ group_name: 'New', save_to_group_mode: 0 }]);
});

test('a team that the user has just made heads the conversation list', async () => {
  const { database, store } = world;
  eventBus.emit('create-scene-group-sucessful', { type: 'class', groupId: 7, groupName: 'Physics' });
  const attributes = '{"menu.newApply":0,"menu.qrCode":0,"tag.type":"class"}';
  await vi.waitFor(() =>
    expect(store.conversationListSpec).toMatchObject([
      { userId: '7', chatType: 2, userName: 'Physics', groupType: 5, srvAttributes: attributes },
    ]),
  );
  expect(await database.queryGroup('7')).toMatchObject([
    { group_name: 'Physics', group_type: 5, srv_attributes: attributes },
  ]);
});
