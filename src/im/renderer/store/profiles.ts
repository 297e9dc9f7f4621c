import { getDefultUrl } from '@/common/defaultPicture';
import { CHAT_TYPE } from '../../common/messageValues';
import type { PersonProfile } from '../people/openChatWith';
import type { Session } from '../session';
import { groupFields, type ConversationList } from './conversations';
import type { GroupFaces } from './groupFaces';
import type { OpenChat } from './openChat';
import type { SocialLists } from './social';

/** So many groups are named in a row, and so many milliseconds are left to others then. */
const PORTION = 25;
const PAUSE = 20;

interface ChangedProfile {
  userId: string;
  nickName: string;
  imageURL: string;
  /** The user's stored row before the change. */
  userInfoLocal: { nick_name: string | null }[];
}

/** Carries changed names and pictures into the conversation list and the open chat. */
export function profiles(
  list: ConversationList,
  chats: OpenChat,
  social: SocialLists,
  faces: GroupFaces,
  session: () => Session,
) {
  /** Finds out what a listed chat is called. Groups without a name of their own are called after their members. */
  async function nameConversation(id: string): Promise<void> {
    const conversation = list.conversationOf(id);
    if (!conversation || conversation.grpName) return;
    if (conversation.chatType === CHAT_TYPE.GROUP) {
      // The group's data never came.
      if (!(await nameGroup(id))) await session().social.groupService.ensureGroup(id);
      return;
    }
    const { name: userName } = await session().social.headInfo.getHeadInfo(id, CHAT_TYPE.SINGLE);
    list.changeConversation(id, { userName });
  }

  async function nameGroup(id: string): Promise<string> {
    const userName = await session().social.groupService.getGroupName(id);
    list.changeConversation(id, { userName });
    return userName;
  }

  /** What a conversation says of its group, as it is stored now. */
  async function describeGroup(groupId: string) {
    const { database, social: network } = session();
    const [group] = await database.queryGroup(groupId);
    return { ...groupFields(group), userName: group?.group_name || (await network.groupService.getGroupName(groupId)) };
  }

  async function showPerson(userId: string, groupIds: readonly (string | null)[]): Promise<void> {
    for (const groupId of groupIds) await nameConversation(groupId ?? '');
    const { group_id: openId, chatMembers } = chats.currentGroup.value;
    if (openId === userId || chatMembers.some((member) => member.user_id === userId)) await chats.refreshCurrentGroup();
  }

  return {
    nameConversation,
    describeGroup,
    /** Names the groups before their rows are drawn, so that a search finds them. A few at a time: nothing waits for it. */
    async nameGroups(): Promise<void> {
      const unnamed = list.conversationListSpec.value.filter(({ chatType, userName }) => chatType === CHAT_TYPE.GROUP && !userName);
      for (const [at, { userId }] of unnamed.entries()) {
        if (at && at % PORTION === 0) await new Promise((resolve) => setTimeout(resolve, PAUSE));
        await nameGroup(userId);
      }
    },

    /** A group was fetched anew. */
    async showGroup(groupId: string): Promise<void> {
      if (list.conversationOf(groupId)) list.changeConversation(groupId, await describeGroup(groupId));
      if (faces.groupFaces.has(groupId)) await faces.readGroupFaces(groupId);
      if (chats.currentGroup.value.group_id === groupId) await chats.refreshCurrentGroup();
    },

    /** What is known of a person here. */
    async profileOf(userId: string): Promise<PersonProfile> {
      const [user] = await session().database.queryUser(userId);
      return {
        userId,
        nickName: user?.nick_name || social.nameOf(userId),
        remarkName: user?.remark_name ?? '',
        picture: user?.image_url || getDefultUrl(userId),
        accountName: user?.login_id || user?.account || '',
        nationalCode: user?.national_code ?? undefined,
        siteId: user?.site_id ?? undefined,
      };
    },
    /** Asks the person's own server what it knows of them. */
    refreshProfile: (userId: string) => session().social.userProfiles.refresh(userId),

    async changgeUserRemarkName({ userId, remarkName }: { userId: string; remarkName: string }): Promise<void> {
      if (list.conversationOf(userId)?.chatType === CHAT_TYPE.SINGLE) list.changeConversation(userId, { userName: remarkName });
      const memberships = await session().database.queryMembershipsOfUser(userId);
      await showPerson(userId, memberships.map(({ group_id }) => group_id));
    },

    async changeUserLoaclInfo(change: ChangedProfile): Promise<void> {
      const { userId, nickName, imageURL, userInfoLocal } = change;
      const { database } = session();
      if (list.conversationOf(userId)?.chatType === CHAT_TYPE.SINGLE) {
        const userName = social.nameOf(userId) || nickName;
        list.changeConversation(userId, { userName, ...(imageURL && { image_url: imageURL }) });
      }
      const memberships = await database.queryMembershipsOfUser(userId);
      const oldName = userInfoLocal[0]?.nick_name;
      for (const { group_id: groupId, user_group_nickname: name } of memberships) {
        if (groupId && name === oldName) await database.setMemberNickname(nickName, userId, groupId);
      }
      await showPerson(userId, memberships.map(({ group_id }) => group_id));
    },

    /** Takes over a group's new name; without one it is called after its members. */
    async renameGroup(groupId: string, name = ''): Promise<void> {
      list.changeConversation(groupId, { grpName: name, userName: name, ...(name && { grpNameType: 1 }) });
      social.setGroupList(
        social.groupList.value.map((group) => (group.grpID === groupId && name ? { ...group, grpName: name } : group)),
      );
      await nameConversation(groupId);
      if (chats.currentGroup.value.group_id === groupId) await chats.refreshCurrentGroup();
    },
  };
}
