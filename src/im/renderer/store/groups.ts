import { submissions } from '@/renderer/submissions';
import { GONE, GROUP_TYPE } from '../../common/messageValues';
import type { AnyPerson } from '../people/groups/groupOperation';
import type { GroupRequest } from '../records';
import type { Session } from '../session';

/** What the user does with groups. Each function tells what came of it. */
export function groups(session: () => Session) {
  const actions = () => session().social.groupActions;
  const requests = () => session().social.requestActions;
  return {
    /** Fetches the list of the user's groups anew. */
    fetchGroups: () => session().social.groups.getUserGrpList(),
    /** Who has invited the user into a group, or wants to join one that they manage. */
    fetchGroupRequests: () => session().social.groupNotifySync.getGrpNotifyList(),
    /** Fetches a group with its members anew. */
    fetchGroup: (groupId: string) => session().social.members.syncGroup(groupId),
    /** The ids of those in which the user still is. */
    async presentGroups(): Promise<ReadonlySet<string>> {
      const groups = await session().database.queryGroupList();
      return new Set(groups.flatMap(({ group_id, group_state }) => (group_state === GONE ? [] : group_id!)));
    },
    /** Whether the user keeps the group: an ordinary one that is saved. */
    async isMyGroup(groupId: string): Promise<boolean> {
      const [group] = await session().database.queryGroup(groupId);
      return group?.group_type === GROUP_TYPE.CHAT && Boolean(group.save_to_group_mode);
    },
    keepGroup: (groupId: string, isKept: boolean) => session().social.groupSettings.keepGroup(groupId, isKept),
    createGroup: (people: readonly AnyPerson[], name: string, submit = submissions()) => actions().create(people, name, submit),
    inviteToGroup: (groupId: string, people: readonly AnyPerson[], reason?: string) => actions().invite(groupId, people, reason),
    changeGroupName: (groupId: string, name: string) => actions().rename(groupId, name),
    removeMember: (groupId: string, userId: string) => actions().removeMember(groupId, userId),
    transferGroup: (groupId: string, userId: string) => actions().transfer(groupId, userId),
    leaveGroup: (groupId: string) => actions().leave(groupId),
    dismissGroup: (groupId: string) => actions().dismiss(groupId),

    acceptInvitation: (invitation: GroupRequest) => requests().accept(invitation),
    approveRequest: (request: GroupRequest) => requests().approve(request),
    seeRequests: (list: readonly GroupRequest[]) => requests().see(list),
    dismissGroupRequest: (request: GroupRequest) => requests().dismiss(request),
  };
}
