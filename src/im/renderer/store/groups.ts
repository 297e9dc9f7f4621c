import type { AnyPerson } from '../people/groups/groupOperation';
import type { GroupNotifyRecord } from '../records';
import type { Session } from '../session';

/** What the user does with groups. Each function tells what came of it. */
export function groups(session: () => Session) {
  const actions = () => session().social.groupActions;
  const requests = () => session().social.groupRequests;
  return {
    /** Fetches the list of the user's groups anew, or one of them with its members. */
    fetchGroups: () => session().social.groups.getUserGrpList(),
    fetchGroup: (groupId: string) => session().social.members.syncGroup(groupId),
    /** The ids of those in which the user still is. */
    async presentGroups(): Promise<ReadonlySet<string>> {
      const groups = await session().database.queryGroupList();
      return new Set(groups.flatMap(({ group_id, group_state }) => (group_state === 1 ? [] : group_id!)));
    },
    /** Whether the user keeps the group: an ordinary one that is saved. */
    async isMyGroup(groupId: string): Promise<boolean> {
      const [group] = await session().database.queryGroup(groupId);
      return group?.group_type === 0 && Boolean(group.save_to_group_mode);
    },
    keepGroup: (groupId: string, isKept: boolean) => session().social.groupSettings.keepGroup(groupId, isKept),
    createGroup: (people: readonly AnyPerson[], name: string) => actions().create(people, name),
    inviteToGroup: (groupId: string, people: readonly AnyPerson[], reason?: string) => actions().invite(groupId, people, reason),
    changeGroupName: (groupId: string, name: string) => actions().rename(groupId, name),
    removeMember: (groupId: string, userId: string) => actions().removeMember(groupId, userId),
    transferGroup: (groupId: string, userId: string) => actions().transfer(groupId, userId),
    leaveGroup: (groupId: string) => actions().leave(groupId),
    dismissGroup: (groupId: string) => actions().dismiss(groupId),

    acceptInvitation: (invitation: GroupNotifyRecord) => requests().accept(invitation),
    approveRequest: (request: GroupNotifyRecord) => requests().approve(request),
    seeRequests: (list: readonly GroupNotifyRecord[]) => requests().see(list),
    dismissGroupNotify: (notify: GroupNotifyRecord) => requests().dismiss(notify),
  };
}
