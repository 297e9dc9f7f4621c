import { randomUUID } from 'node:crypto';
import { GROUP_OP, JOINED_BY_SEARCH, MEMBER_OP, type GroupNotice, type MemberNotice, type ReceivedBase } from '@/platform/im/common/types';
import type { ServiceContext } from '../context';
import type { MembersChange } from '../record';
import type { MessageServer } from './server';

/** What a change among the members is told as. The end of a group concerns the group itself. */
const TOLD_AS: Record<Exclude<MembersChange['kind'], 'dismissed'>, string> = {
  created: MEMBER_OP.CREATED,
  removed: MEMBER_OP.REMOVED,
  added: MEMBER_OP.ADDED,
  scanned: MEMBER_OP.SCANNED,
  left: MEMBER_OP.LEFT,
  found: MEMBER_OP.SEARCHED,
  approved: MEMBER_OP.APPROVED,
};

type Fields<Notice extends ReceivedBase> = Omit<Notice, keyof ReceivedBase>;

/** Tells clients what changed in the shared record: on the push channel, and in the chats of groups. */
export function announceChanges({ record }: ServiceContext, server: MessageServer): void {
  const { accounts, changes, friends, groups } = record;
  const nicknameOf = (userId: string) => accounts.get(userId)?.nickname ?? '';

  function tellGroup(groupId: string, userIds: string[], fields: Fields<GroupNotice> | Fields<MemberNotice>): void {
    server.deliver({
      id: randomUUID(),
      from: '',
      deviceId: '',
      chatType: 'normal',
      to: groupId,
      body: JSON.stringify({ fields }),
      userIds,
    });
  }

  const groupNotice = (
    groupId: string,
    operatorId: string,
    op: number,
    more: Partial<GroupNotice> = {},
  ): Fields<GroupNotice> => {
    const { name = '' } = groups.get(groupId) ?? {};
    const common = { groupId, groupName: op === GROUP_OP.CHANGED ? undefined : name, imageUrl: '' };
    return { msgType: 'notify-groupinfo', op, operatorId, operatorName: nicknameOf(operatorId), ...common, ...more };
  };

  changes.on('friendListChanged', ({ userId }) => server.push(userId, { FriendListChangeNotify: {} }));
  changes.on('friendRequestsChanged', ({ userId }) => server.push(userId, { FriendInvatationNotify: {} }));
  changes.on('groupListChanged', ({ userId }) => server.push(userId, { GroupListChangeNotify: {} }));
  changes.on('groupRequested', ({ userId }) => server.push(userId, { GroupInvatationNotify: {} }));
  changes.on('blockListChanged', ({ userId, otherId, blocked }) =>
    server.push(userId, { BlackListNotify: { sUID: Number(userId), rUID: Number(otherId), type: blocked ? 0 : 1 } }),
  );
  changes.on('profileChanged', ({ userId }) => {
    for (const id of [userId, ...friends.ids(userId)])
      server.push(id, { UserInfoChangeNotify: { UID: Number(userId) } });
  });

  changes.on('groupChanged', ({ groupId, operatorId, changed }) => {
    const group = groups.get(groupId);
    if (!group) return;
    const memberIds = groups.memberIds(groupId);
    for (const id of memberIds) server.push(id, { GroupInfoChangeNotify: { grpID: Number(groupId) } });
    const tell = (op: number, more: Partial<GroupNotice>) =>
      tellGroup(groupId, memberIds, groupNotice(groupId, operatorId, op, more));
    if (changed.includes('name')) tell(GROUP_OP.CHANGED, { groupName: group.name });
    if (changed.includes('needsApproval')) tell(GROUP_OP.CHANGED, { invite: group.needsApproval ? '1' : '0' });
    if (changed.includes('managerId')) {
      tell(GROUP_OP.NEW_MANAGER, { managerId: group.managerId, managerName: nicknameOf(group.managerId) });
      // The others' requests wait for the new one now.
      server.push(group.managerId, { GroupInvatationNotify: {} });
    }
  });

  changes.on('membersChanged', ({ groupId, kind, operatorId, userIds, inviterId }) => {
    const memberIds = groups.memberIds(groupId);
    const readerIds = [...memberIds, ...userIds];
    for (const id of memberIds) server.push(id, { GroupMemListChangeNotify: { grpID: Number(groupId) } });
    if (kind === 'dismissed') {
      tellGroup(groupId, readerIds, groupNotice(groupId, operatorId, GROUP_OP.DISMISSED));
      return;
    }
    const concerned = kind === 'created' ? userIds.filter((id) => id !== operatorId) : userIds;
    if (!concerned.length) return;
    tellGroup(groupId, readerIds, {
      msgType: 'notify-groupmember',
      content: {
        groupId,
        op: TOLD_AS[kind],
        type: String(groups.get(groupId)?.tags ?? 0),
        joinMode: kind === 'found' ? JOINED_BY_SEARCH : '',
        operatorId,
        operatorName: nicknameOf(operatorId),
        userList: concerned.map((nickId) => ({ nickId, nickName: nicknameOf(nickId), data: inviterId ? `{'inviter':${inviterId}}` : '' })),
      },
    });
  });

  changes.on('teamServicesChanged', ({ groupId }) => {
    const address = `api://TeamService/IGroupTodo/notifyGroupTodoRefresh?groupId=${groupId}`;
    for (const id of groups.memberIds(groupId)) server.push(id, address);
  });

  changes.on('textWritten', ({ senderId: from, receiverId: to, body }) => {
    const fields = { msgType: 'text', body, refer: '' };
    server.deliver({ id: randomUUID(), from, deviceId: '', chatType: 'chat', to, body: JSON.stringify({ fields }), userIds: [to, from] });
  });

  changes.on('sessionEnded', ({ session }) => server.endSession(session));
}
