import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import type { GroupNotice, MemberNotice } from '@/platform/im/common/types';
import { socialWorld } from '../../../testing';
import { GroupNotices } from './groupNotices';

let world: Awaited<ReturnType<typeof socialWorld>>;
let ids: Record<'me' | 'Ada' | 'Bo' | 'Cy', string>;
let groupId: string;
let notices: GroupNotices;
beforeAll(async () => {
  world = await socialWorld();
  const { add, me, record } = world;
  const [ada, bo, cy] = ['Ada', 'Bo', 'Cy'].map((name) => add(name, name === 'Cy' ? 'BR' : 'DE').id) as [
    string,
    string,
    string,
  ];
  ids = { me: me.id, Ada: ada, Bo: bo, Cy: cy };
  groupId = record.groups.create({ name: 'Team', managerId: ada, memberIds: [me.id, bo, cy] }).id;
  notices = new GroupNotices({ ...world, userId: me.id }, world.store);
});
afterAll(() => world.close());

describe('notices about members', () => {
  test.each([
    ['Ada', '0', ['me', 'Bo'], 'Ada invited you to join the group'],
    ['Ada', '0', ['Bo', 'Cy'], 'Ada invited Bo and Cy to the group chat'],
    ['me', '0', ['Bo', 'Cy'], 'You started a group chat and invited Bo and Cy.'],
    ['me', '2', ['Bo'], 'You removed Bo from the group chat.'],
    ['me', '3', ['Bo'], 'You invited Bo to the group chat.'],
    // Only the manager lets people in this way.
    ['Bo', '4', ['Cy'], 'Ada invited Cy to join the group'],
    ['Ada', '8', ['Bo'], 'You invited Bo to the group chat.'],
    ['Ada', '1', ['Ada'], 'Ada disbanded the group'],
    ['Ada', '2', ['Cy'], 'Ada removed Cy from the group'],
    ['Ada', '2', ['me'], 'Ada removed you from the group'],
    ['Bo', '5', ['Bo'], 'Bo joined the group via QR code'],
    ['Cy', '6', ['Cy'], 'Cy left the group'],
    ['Bo', '14', ['Bo'], 'Cy invited Bo to join the group'],
    ['Bo', '99', ['Bo'], ''],
    ['Ada', '3', ['Nobody'], ''],
  ] as const)('%s, operation %s with %s', async (operator, op, members, text) => {
    const userList = members.map((name) => ({
      nickId: ids[name as 'me'] ?? '1',
      nickName: '',
      data: `{'inviter':${ids.Cy}}`,
    }));
    const content = { groupId, op, type: '0', joinMode: '', operatorId: ids[operator], operatorName: '', userList };
    expect(await notices.buildMemberNotifyText({ content })).toBe(text);
  });

  test('say who found a class, and nothing in groups of other kinds', async () => {
    const userList = [{ nickId: '1', nickName: 'Guest', data: '' }];
    const content: MemberNotice['content'] = {
      groupId,
      op: '13',
      type: '5',
      joinMode: '2',
      operatorId: '1',
      operatorName: '',
      userList,
    };
    expect(await notices.buildMemberNotifyText({ content })).toBe('Guest joined by searching the class ID');
    expect(await notices.buildMemberNotifyText({ content: { ...content, type: '2' } })).toBe('');
  });

  test('bring the state of the group in step', async () => {
    const { database } = world;
    await database.saveGroup({ grpID: groupId, grpName: 'Team', userList: [] });
    const notice = (op: string) => {
      const userList = [{ nickId: ids.me, nickName: '', data: '' }];
      const content = { groupId, op, type: '0', joinMode: '', operatorId: ids.Ada, operatorName: '', userList };
      return { msgType: 'notify-groupmember', content } as MemberNotice;
    };
    expect(await notices.apply(notice('2'))).toBe(groupId);
    expect(await database.queryGroupRow(groupId)).toMatchObject([{ group_state: 1 }]);
    await notices.apply(notice('3'));
    expect(await database.queryGroupRow(groupId)).toMatchObject([{ group_state: 0, cross_site: 1 }]);
  });
});

test.each<[Partial<GroupNotice>, string | undefined]>([
  [{ op: 2, groupName: 'New', invite: '1', operatorId: 'me' }, 'You changed the group name to New'],
  [{ op: 2, groupName: 'New', operatorId: '1', operatorName: 'Ada' }, 'Ada changed the group name to New'],
  [{ op: 2, invite: '0' }, 'The group admin has disabled Invite-only'],
  [{ op: 2, invite: '1' }, 'This is an invite-only group. New members must be approved by the group admin.'],
  [{ op: 1 }, 'This group has been disbanded'],
  [{ op: 3, managerId: 'me' }, "You're now the group admin"],
  [{ op: 3, managerId: '1', managerName: 'Bo' }, 'Bo is now the group admin'],
  [{ op: 4 }, undefined],
])('the notice %o about a group', async (notice, text) => {
  const mine = (id?: string) => (id === 'me' ? ids.me : (id ?? ''));
  const given = {
    msgType: 'notify-groupinfo',
    ...notice,
    operatorId: mine(notice.operatorId),
    managerId: mine(notice.managerId),
  };
  expect(await notices.buildGroupInfoNotifyText(given as GroupNotice)).toBe(text);
});
