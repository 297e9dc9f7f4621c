import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { GROUP_SERVICE_LIST } from '@/common/offers/team';
import { injector } from '@/framework/common/injector';
import { CHAT_TYPE, SEND_MSG_STATUS } from '../../../common/messageValues';
import { socialWorld } from '../../../testing';

let world: Awaited<ReturnType<typeof socialWorld>>;
beforeEach(async () => {
  world = await socialWorld();
  await world.social.login();
});
afterEach(() => world.close());

async function befriend(...people: [name: string, country: string][]) {
  const { add, me, record, social, store } = world;
  const ids = people.map(([name, country]) => {
    const { id } = add(name, country);
    record.friends.join(me.id, id);
    return id;
  });
  await social.contacts.syncContacts();
  world.forget();
  return { ids, friends: [...store.contactList].sort((a, b) => Number(a.frdUID) - Number(b.frdUID)) };
}

test('a group has the friends of all sites; whom the server refuses is named in its chat', async () => {
  const { asked, database, hooks, record, store } = world;
  const { ids, friends } = await befriend(['Ada', 'DE'], ['Bo', 'BR'], ['Cy', 'CN']);
  const id = (await store.createGroup(friends, 'Chess'))!;
  expect(asked('IGroup/createGroup')).toMatchObject([{ userList: [ids[0]] }]);
  expect(asked('IGroup/inviteToJoinGrp')).toMatchObject([{ userList: [ids[1], ids[2]], crossSiteUserList: [{ rCY: 'BR' }, { rCY: 'CN' }] }]);
  expect(await database.queryMembers(id)).toHaveLength(4);
  expect(store.conversationListSpec).toMatchObject([{ userId: id, userName: 'Chess', lastMessage: 'You invited Ada, Bo, and Cy to the group chat.' }]);

  hooks.before = (operation) => operation === 'IGroup/inviteToJoinGrp' && { resultCode: 1001 };
  const other = (await store.createGroup(friends.slice(0, 2), ''))!;
  expect(record.groups.memberIds(other)).toHaveLength(2);
  expect(await database.queryTipStatuses(other, [SEND_MSG_STATUS.NOT_FRIENDS_GROUP_TIP])).toHaveLength(1);
  expect(store.conversationOf(other)?.lastMessage).toBe('You invited Ada to the group chat.');
});

test('who has to accept first is named apart; a group that failed to get its services gets them later', async () => {
  const { database, record, store } = world;
  const { friends } = await befriend(['Ada', 'DE'], ['Bo', 'DE'], ['Cy', 'DE']);
  record.groupRequests.freeSize = 2;
  const served = vi.fn().mockResolvedValueOnce(false).mockResolvedValue(true);
  injector.register(GROUP_SERVICE_LIST, { transSyncTeam: served } as never);
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  try {
    const id = (await store.createGroup(friends, ''))!;
    const texts = (await database.queryMessagesBefore(id, 9)).map(({ msg_content }) => msg_content);
    expect(texts).toEqual(['Invitation not accepted yet: Bo and Cy', 'You invited Ada to the group chat.']);
    expect(store.conversationOf(id)?.lastMessage).toBe('You invited Ada to the group chat.');
    await vi.waitFor(() => {
      vi.advanceTimersByTime(2000);
      expect(served.mock.calls).toEqual([[{ groupId: id, siteId: 7 }], [{ groupId: id, siteId: 7 }]]);
    });
  } finally {
    vi.useRealTimers();
  }
});

test.each([
  [{ resultCode: 1029 }, 'Cannot contain restricted words.'],
  [{ resultCode: 1001 }, 'Unable to create group. Please try again.'],
  [{ resultCode: 0, CreateGroupRsp: { result: 0 } }, 'Unable to create group. Please try again.'],
])('a creation that ends with %o leaves nothing behind', async (answer, text) => {
  const { hooks, store, told } = world;
  const { friends } = await befriend(['Ada', 'DE'], ['Bo', 'DE']);
  hooks.before = () => answer;
  expect(await store.createGroup(friends, 'Chess')).toBeUndefined();
  expect([store.conversationListSpec, told.at(-1)]).toEqual([[], text]);
});

test('a manager who leaves hands the group over to whom the server takes; who is alone ends it', async () => {
  const { hooks, me, record, store, told } = world;
  const { ids, friends } = await befriend(['Ada', 'DE'], ['Bo', 'DE'], ['Cy', 'DE']);
  const id = (await store.createGroup(friends, 'Chess'))!;
  await store.removeMember(id, ids[2]!);
  hooks.before = (operation) => operation === 'IGroup/transferGroup' && { resultCode: 1001 };
  expect(await store.leaveGroup(id)).toBe(false);
  expect([record.groups.hasMember(id, me.id), told.at(-1)]).toEqual([
    true,
    'None of the other members are eligible to be the admin. Try disbanding the group instead.',
  ]);
  hooks.before = (operation, { dstUID }) => operation === 'IGroup/transferGroup' && dstUID === ids[0] && { resultCode: 1001 };
  expect(await store.leaveGroup(id)).toBe(true);
  expect([record.groups.get(id)?.managerId, store.conversationListSpec]).toEqual([ids[1], []]);

  const alone = (await store.createGroup(friends.slice(0, 1), ''))!;
  await store.removeMember(alone, ids[0]!);
  expect(await store.leaveGroup(alone)).toBe(true);
  expect(record.groups.get(alone)?.dismissed).toBe(true);
});

test('a manager who leaves waits once for a server that is silent, and simply leaves what somebody else manages by now', async () => {
  const { asked, hooks, me, record, store, told } = world;
  const { ids, friends } = await befriend(['Ada', 'DE'], ['Bo', 'DE'], ['Cy', 'DE']);
  const id = (await store.createGroup(friends, 'Chess'))!;
  for (const silent of ['IGroup/transferGroup', 'IGroup/getGroupInfo']) {
    world.forget();
    hooks.before = (operation) => {
      if (operation === silent) throw new Error('Silent');
      return operation === 'IGroup/transferGroup' && { resultCode: 1001 };
    };
    expect(await store.leaveGroup(id)).toBe(false);
    expect([asked(silent).length, told.at(-1)]).toEqual([1, 'Unable to leave group.']);
  }
  hooks.before = undefined;
  record.groups.change(id, me.id, { managerId: ids[1] });
  expect(await store.leaveGroup(id)).toBe(true);
  expect([record.groups.hasMember(id, me.id), record.groups.get(id)?.managerId]).toEqual([false, ids[1]]);
});

test('who writes in a new group before its maker has heard of it stays in the list, unread', async () => {
  const { hooks, store } = world;
  const { friends } = await befriend(['Ada', 'DE'], ['Bo', 'DE']);
  hooks.before = (operation, { grpID }) => {
    const last = { msgId: 'first', lastMessage: 'Who begins?', lastMessageDate: Date.now(), msgUnreadNum: 1 };
    if (operation === 'IGroup/getGroupInfo') store.updateConversations([{ userId: String(grpID), chatType: CHAT_TYPE.GROUP, userName: 'Chess', ...last }]);
  };
  await store.createGroup(friends, 'Chess');
  expect(store.conversationListSpec).toMatchObject([{ userName: 'Chess', lastMessage: 'Who begins?', msgUnreadNum: 1 }]);
});

test('of two names that a group gets at once, both people read the later one', async () => {
  const { hooks, record, store } = world;
  const { ids, friends } = await befriend(['Ada', 'DE'], ['Bo', 'DE']);
  const id = (await store.createGroup(friends, 'Chess'))!;
  hooks.before = (operation) => {
    if (operation !== 'IGroup/updateGroupInfo') return undefined;
    record.groups.change(id, ids[0]!, { name: 'Go' });
    return { resultCode: 0 };
  };
  expect(await store.changeGroupName(id, 'Draughts')).toBe(true);
  await vi.waitFor(() => expect(store.conversationOf(id)?.userName).toBe('Go'));
});

test('a group that is being fetched while the user leaves it is not stored again', async () => {
  const { database, hooks, store, told } = world;
  const { friends } = await befriend(['Ada', 'DE'], ['Bo', 'BR']);
  const id = (await store.createGroup(friends, 'Chess'))!;
  // Then all members are fetched, also Bo from the server of another site.
  await database.setVersion(id, 0);
  let answer!: () => void;
  hooks.before = (operation) => operation === 'ISNS/getOtherUserInfo' && new Promise<void>((resolve) => (answer = resolve));
  const fetched = store.fetchGroup(id);
  await vi.waitFor(() => expect(answer).toBeDefined());
  const left = store.leaveGroup(id);
  await vi.waitFor(() => expect(told.at(-1)).toBe('Left group successfully.'));
  answer();
  await Promise.all([fetched, left]);
  expect([await database.queryGroup(id), await database.queryMembers(id), store.conversationListSpec]).toEqual([[], [], []]);
});
