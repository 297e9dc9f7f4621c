/*
 * Plays group requests through a simulated social world, from the server's records to the store's
 * lists and the messages told to the user. Other people act through askAs or directly on the
 * record, fetchRequests brings the result over, and the store's actions answer it. Setting
 * hooks.before replaces server answers, which is how failures and odd replies are produced; it has
 * to be unset before the real record can answer again.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { ASSISTANT_CONVERSATION_ID } from '../../../../common/messageValues';
import { socialWorld } from '../../../../testing';
import { applicantOf, assistantPreview, isOpen, reasonsOf, stateOf } from './request';

/**
 * Built and logged in anew before each test and closed afterwards, so requests and hooks don't
 * carry over.
 */
let world: Awaited<ReturnType<typeof socialWorld>>;
beforeEach(async () => {
  world = await socialWorld();
  await world.social.login();
});
afterEach(() => world.close());

/**
 * In milliseconds: 7 × 24 × 3,600 × 1,000.
 */
const WEEK = 604_800_000;

const fetchRequests = () => world.social.groupNotifySync.getGrpNotifyList();
const assistant = () => world.store.conversationOf(ASSISTANT_CONVERSATION_ID);

/** A group of the user with Ada, into which only the user lets others. */
function ownGroup() {
  const { add, me, record } = world;
  const [ada, bo] = [add('Ada'), add('Bo')];
  record.friends.join(ada.id, bo.id);
  const group = record.groups.create({ name: 'Chess', managerId: me.id, memberIds: [ada.id] });
  record.groups.change(group.id, me.id, { needsApproval: true });
  return { ada, bo, group: record.groups.get(group.id)! };
}

test('the group assistant tells who wants to join, until the manager has agreed', async () => {
  const { askAs, database, record, store, told } = world;
  const { ada, bo, group } = ownGroup();
  const cy = world.add('Cy', 'CN');
  const classGroup = record.groups.create({ name: 'Algebra', managerId: world.me.id, memberIds: [], tags: 5 });
  record.groups.setOpen(classGroup.id, true);
  // Ada brings Bo, so Bo is the person changed and Ada the initiator. Cy applies alone with way 3,
  // which makes Cy the initiator. applicantOf has to pick the right one in both cases.
  await askAs(ada, 'IGroup/inviteToJoinGrp', { grpID: group.id, userList: [bo.id], inviteNote: 'Plays well' });
  await askAs(cy, 'IGroup/applyForJoinGrp', { grpID: classGroup.id, addType: 3 });
  await fetchRequests();
  // The second fetch must neither double the requests nor change the unread count of 2.
  await fetchRequests();
  expect(assistant()).toMatchObject({ userName: 'Group assistant', msgUnreadNum: 2 });
  expect(assistantPreview(assistant()!)).toBe('Cy applied to join Algebra');
  // Newest first, so Cy comes before Bo. Bo's row has a reason line because Ada left a note.
  expect(store.newGroupNotifyList.map((request) => [applicantOf(request).name, ...reasonsOf(request)])).toEqual([
    ['Cy', 'From: Algebra (Class group)'],
    ['Bo', 'Reason: Plays well', 'From: Group member Ada'],
  ]);
  // Cy was stored by the fetch itself, together with the site.
  expect(await database.queryUserSite(cy.id)).toEqual([{ site_id: 1, national_code: 'CN' }]);

  await store.seeRequests(store.newGroupNotifyList);
  // Fetching again must not turn seen requests back into unread ones.
  await fetchRequests();
  expect(assistant()?.msgUnreadNum).toBe(0);
  for (const request of store.newGroupNotifyList) expect(await store.approveRequest(request)).toBe(true);
  expect([record.groups.hasMember(group.id, bo.id), record.groups.hasMember(classGroup.id, cy.id)]).toEqual([true, true]);
  expect(store.newGroupNotifyList.map(stateOf)).toEqual(['Accepted', 'Accepted']);
  // These are approved by now, so dismissing them needs no yes from the server. With the last row
  // the assistant's conversation goes as well, from the store and from the database.
  for (const request of store.newGroupNotifyList) await store.dismissGroupRequest(request);
  expect([assistant(), await database.queryAssistantConversations(), told]).toEqual([undefined, [], []]);
});

test('whoever waits too long, or for a group that is gone, can’t be let in', async () => {
  const { database, hooks, record, store, told } = world;
  const { ada, bo, group } = ownGroup();
  // Two requests about Bo with different initiators: Ada's invitation gets type 23, Bo's own
  // application by code type 20.
  record.groupRequests.invite(group, ada.id, [bo.id]);
  record.groupRequests.apply(group, bo.id, 0);
  await fetchRequests();
  const [byCode, invited] = store.newGroupNotifyList;
  expect([byCode!.type, invited!.type]).toEqual([20, 23]);
  // A code that is neither 0 nor the one for a disbanded group: approve gives false, tells the
  // general failure and leaves the request open for the next attempt.
  hooks.before = (operation) => operation === 'IGroup/approveGrpApply' && { resultCode: 1001 };
  expect(await store.approveRequest(invited!)).toBe(false);
  // The call succeeds but its result says expired. The row is marked as such and no message is
  // told, which is why two messages, not three, are expected below.
  hooks.before = (operation) => operation === 'IGroup/approveGrpApply' && { resultCode: 0, ApproveGrpApplyRsp: { result: 1 } };
  await store.approveRequest(invited!);
  hooks.before = undefined;
  // Now the record itself answers that the group is disbanded; that is told and also ends as
  // expired.
  record.groups.dismiss(group.id, world.me.id);
  await store.approveRequest(byCode!);
  expect(store.newGroupNotifyList.map(stateOf)).toEqual(['Expired', 'Expired']);
  expect(told).toEqual(['Something went wrong. Please try again later.', 'This group has been disbanded']);
  // The copy still has type 20 from the first fetch, so its age alone closes it.
  expect(isOpen({ ...byCode!, send_time: String(Date.now() - WEEK - 1) })).toBe(false);
  await world.social.groupNotifySync.delGrpApplication(group.id);
  expect([assistant(), await database.queryGroupNotifies()]).toEqual([undefined, []]);
});

test('an invitation waits with the group’s name; what is answered with yes can’t be lost', async () => {
  const { add, database, hooks, me, record, store, told } = world;
  const [ada, bo] = [add('Ada'), add('Bo')];
  record.friends.join(ada.id, me.id);
  record.groupRequests.freeSize = 2;
  const groups = ['Chess', 'Choir'].map((name) => record.groups.create({ name, managerId: ada.id, memberIds: [bo.id] }));
  for (const group of groups) record.groupRequests.invite(group, ada.id, [me.id]);
  await fetchRequests();
  expect([store.unReadTeamInviteNumber, store.newGrpInviteNotifyList.map(({ group_name }) => group_name)]).toEqual([2, ['Choir', 'Chess']]);
  await store.readGroupFaces(groups[0]!.id);
  // Ada and Bo: the members are known although the user has not joined yet.
  expect(store.groupFaces.get(groups[0]!.id)).toHaveLength(2);

  const [choir, chess] = store.newGrpInviteNotifyList;
  // Fails every operation. The invitation must stay unanswered, so that accepting the same one
  // again succeeds once the hook is gone.
  hooks.before = () => ({ resultCode: 1001 });
  await store.acceptInvitation(chess!);
  hooks.before = undefined;
  await store.acceptInvitation(chess!);
  record.groups.dismiss(choir!.group_id!, ada.id);
  await store.acceptInvitation(choir!);
  // Choir was disbanded before the yes, which counts as answered but not as accepted, so it reads
  // as expired.
  expect(store.newGrpInviteNotifyList.map(stateOf)).toEqual(['Expired', 'Accepted']);
  expect(told).toEqual(['Something went wrong. Please try again later.', 'This group has been disbanded']);
  // The three members are Ada, Bo and the user.
  expect([store.unReadTeamInviteNumber, await database.queryMembers(chess!.group_id!)]).toMatchObject([0, { length: 3 }]);
  // The next invitation finds the group as it is stored.
  record.groups.remove(chess!.group_id!, ada.id, [bo.id]);
  record.groupRequests.invite(record.groups.get(chess!.group_id!)!, ada.id, [bo.id]);
  await fetchRequests();
  // The group must keep state 0 after another fetch, since #storeGroups writes a row just for
  // groups the database lacks.
  expect(await database.queryMemberVersion(chess!.group_id!)).toMatchObject([{ group_state: 0 }]);
});

test('what no group stands behind is forgotten by the server, and a server that always has more is asked no longer than it brings news', async () => {
  const { asked, hooks, record, store } = world;
  const { ada, bo, group } = ownGroup();
  const gone = record.groups.create({ name: 'Gone', managerId: world.me.id, memberIds: [ada.id] });
  record.groups.dismiss(gone.id, world.me.id);
  const notice = { operTime: Date.now(), initiatorUID: ada.id, chgUserID: bo.id };
  // The first has a type below 19, the second a dismissed group, and the third is valid. It names
  // another person than the first, as both would otherwise have the same key.
  const groupNotifyList = [
    { ...notice, grpID: group.id, action: 5 },
    { ...notice, grpID: gone.id, action: 23 },
    { ...notice, grpID: group.id, action: 23, chgUserID: world.me.id },
  ];
  // Every reply is the same and claims there is more.
  hooks.before = (operation) =>
    operation === 'IGroup/getGrpNotifyList' && { resultCode: 0, GetGrpNotifyListRsp: { hasMore: 1, groupNotifyList } };
  world.forget();
  await fetchRequests();
  // The first round finds three new entries, the second none, which ends the loop. The entries
  // name no initiator site, so no other site is asked.
  expect(asked('IGroup/getGrpNotifyList')).toHaveLength(2);
  // Both invalid entries go in one call, and the second round does not delete them again.
  expect(asked('IGroup/delGrpNotifyList')).toMatchObject([{ delGroupNotifyList: [{ action: 5 }, { grpID: gone.id }] }]);
  // The entries carry no group name; it comes from the findGroup answer.
  expect(store.newGroupNotifyList).toMatchObject([{ group_name: 'Chess' }]);
});
