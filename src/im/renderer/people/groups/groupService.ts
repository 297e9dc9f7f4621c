import type { GroupListItem } from '@/common/offers/im';
import { i18n } from '@/langs';
import { commaOf } from '@/langs/lists';
import type { Id } from '../../../common/databaseRecords';
import type { HeadInfoCache } from '../headInfo';
import { isNoNickName, memberName, updateManagerToFirst } from '../names';
import type { SocialParts } from '../parts';
import type { ChangedGroups } from './changedGroups';
import { firstMembers } from './firstMembers';
import type { MemberSync } from './memberSync';

type Members = Awaited<ReturnType<SocialParts['database']['queryMembers']>>;

/** Answers questions about groups from the database. */
export class GroupService {
  constructor(
    private readonly parts: Pick<SocialParts, 'store' | 'database'>,
    private readonly headInfo: HeadInfoCache,
    private readonly members: MemberSync,
    private readonly changed: ChangedGroups,
  ) {}

  /** The group's name, or one made of four members' names; empty without either. */
  async getGroupName(groupId: Id): Promise<string> {
    const [group] = await this.parts.database.queryGroup(groupId);
    if (group?.group_name?.trim()) return group.group_name;
    const members = await this.parts.database.queryMembers(groupId);
    return firstMembers(members, group?.manager_id)
      .map((member) => isNoNickName(memberName(member)))
      .join(commaOf(i18n.locale));
  }

  /** The user's groups, each with its first members. */
  getGroupList(): Promise<(GroupListItem & { groupMerber: (Members[number] & { image_url: string })[] })[]> {
    return Promise.all(
      this.parts.store.groupList.map(async (group) => {
        const members = firstMembers(await this.parts.database.queryMembers(group.grpID), group.grpManagerUID);
        const groupMerber = await Promise.all(
          members.map(async (member) => ({
            ...member,
            image_url: (await this.headInfo.getHeadInfo(member.user_id ?? '', 1)).img_url,
          })),
        );
        return { ...group, groupMerber };
      }),
    );
  }

  /** All members, the manager first. Nothing asks for them yet. */
  async getGourpMember(groupId: Id, managerId: Id): Promise<Members> {
    return updateManagerToFirst(await this.parts.database.queryMembers(groupId), managerId);
  }

  async getGroupType(groupId?: Id) {
    const [group] = groupId ? await this.parts.database.queryGroup(groupId) : [];
    return group && { group_type: group.group_type, srv_attributes: group.srv_attributes };
  }

  /**
   * Stores an unknown group with its members. False when the user is not in it; true also while the server can't be asked,
   * which is tried again then until it answers.
   */
  async ensureGroup(groupId: Id): Promise<boolean> {
    if ((await this.parts.database.queryGroup(groupId)).length) return true;
    const taken = await this.members.syncGroup(groupId);
    if (taken === 'unanswered') await this.changed.add(groupId);
    return taken !== 'ignored';
  }

  /* Nothing calls these two yet, nor shows what they are given: chats take the views of `GROUP_SERVICE_LIST`. */

  registerBubbleBar(view: unknown): void {
    this.parts.store.setBubbleBarView(view);
  }

  registerServiceList(services: unknown): void {
    this.parts.store.setServiceList(services);
  }
}
