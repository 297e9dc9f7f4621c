import type { Router } from 'vue-router';
import type { ContactItem, GroupListItem } from '@/common/offers/im';
import type { useRootStore } from '@/renderer/store/root';
import type { GroupNotice, MemberNotice } from '@/platform/im/common/types';
import type { MessageDatabase } from '../common/database';
import type { Id } from '../common/databaseRecords';

/** Ids of users, groups and messages are decimal text in all of these. */

/** An entry of the conversation list. */
export interface ConversationRecord {
  /** The peer or the group; empty for the group assistant. */
  userId: string;
  userName?: string;
  image_url?: string;
  chatType: number;
  msgId?: string | number;
  lastMessage?: string;
  lastMessageDate?: number;
  msgUnreadNum: number;
  chatMembers?: GroupMemberRecord[];
  grpNameType?: number | string;
  /** Empty where the name is made of the members' names. */
  grpName?: string;
  manager_id?: string;
  msgTypeValue?: number;
  groupType?: number;
  srvAttributes?: string;
  sendMsgStatus?: number;
  seq?: string;
  /** The last update was a message of the user's own. */
  sendMsgType?: boolean;
}

export interface GroupMemberRecord {
  user_id: string;
  nick_name?: string;
  image_url?: string;
  site_id?: number | null;
  national_code?: string | null;
  /** The member's own nick name. */
  userNickname?: string;
}

/** The group, or the peer, of the open chat. */
export interface CurrentGroup {
  site_id: number | null;
  /** Of a group: 13 characters, which say among others on which sites it has members. */
  group_flag: string | null;
  srv_attributes: string | null;
  group_type: number | null;
  /** 1: dismissed, or the user is no member any more. */
  group_state: number;
  group_id: string;
  group_name: string;
  group_image_url: string;
  chatMembers: GroupMemberRecord[];
}

/** A friend request, made or received. */
export interface FriendNotifyRecord {
  frdId: string;
  text: string;
  /** False only while the request can be accepted. */
  isDisabled: boolean;
  imageUrl: string;
  nickName: string;
  remarkName: string;
  /** 0: the user sent it, 1: the user got it. */
  notifiedSide: number;
  type: number;
  sendTime: string;
  note?: string;
}

/** A name with its picture, as the caches keep it. */
export interface HeadEntry {
  img: string;
  name: string;
}
type HeadEntries = Readonly<Record<string, HeadEntry>>;

/** What the social-network side reads and changes of the messaging store. The store itself fits in here. */
export interface MessagingStorePort {
  readonly contactList: readonly ContactItem[];
  readonly groupList: readonly GroupListItem[];
  readonly newFriendInviteList: readonly FriendNotifyRecord[];
  readonly newGrpInviteNotifyList: readonly {
    group_id: string | null;
    user_id: string | null;
    type: number | null;
  }[];
  readonly newInviteFlag: unknown;
  readonly conversationListSpec: readonly ConversationRecord[];
  readonly selectConversationItem: { chatType: number; userId: string } | null;
  readonly currntGroups: Readonly<CurrentGroup>;
  /** By user id, and by group id. */
  readonly userByIdList: HeadEntries;
  readonly grpList: HeadEntries;

  updateContactListToSNS(contacts: ContactItem[]): void;
  updateGroupListToSNS(groups: GroupListItem[]): void;
  updateTeamMemberIds(userIds: string[]): void;
  updateNewFriendInviteList(notifies: FriendNotifyRecord[]): void;
  updateNewFrdInviteListItem(change: Pick<FriendNotifyRecord, 'frdId' | 'text' | 'type' | 'isDisabled'>): void;
  updateGrpInviteNotify(position: number): void;
  updateUnreadFrdInviteNumber(count: number): void;
  updateUnReadTeamInviteNumber(count: number): void;
  updateContactBaseInfo(user: {
    userID: string;
    userAccount: string;
    imageURL: string;
    imageURLDownload: string;
    nickName: string;
  }): void;

  updateCurrentGrpState(state: number): void;
  /** Shows what is stored of a group now, wherever the group shows. */
  showGroup(groupId: string): Promise<void>;
  changeInGrpMemeberName(change: { groupId: string; arr: { mbUIDStr: string; mbNickName: string }[] }): void;
  sendCurrentChatIdToIM(conversationId: string): void;
  saveSelectConversationItem(conversation: { chatType: number; userId: string } | null): void;
  updateConversationListSpec(record: ConversationRecord): void;

  updateUserByIdList(entries: Record<string, HeadEntry>): void;
  updateGrpList(entries: Record<string, HeadEntry>): void;
  updateAddUserByIdList(entry: { key: string; value: HeadEntry }): void;
  updateAddGrpList(entry: { key: string; value: HeadEntry }): void;
  delGrpList(groupId: string): void;

  setBubbleBarView(view: unknown): void;
  setServiceList(services: unknown): void;

  /**
   * Gives a new friend a conversation. `msgUnreadNum` is 1 then: it is shown, stored and counted in the total as given.
   */
  ConvListFromFriendList(record: ConversationRecord): Promise<void>;
  delGroupMsgs(conversationId: string): Promise<void>;
  changgeUserRemarkName(change: { userId: string; remarkName: string }): Promise<void>;
  changeUserLoaclInfo(change: {
    userId: string;
    nickName: string;
    imageURL: string;
    /** The user's stored row before the change. */
    userInfoLocal: { nick_name: string | null }[];
  }): Promise<void>;
}

export type RootStore = ReturnType<typeof useRootStore>;

/** What the social-network side works with. Nothing of it is used before `login`. */
export interface SocialParts {
  store: MessagingStorePort;
  root: RootStore;
  /** As `messageDatabase` gives it. */
  database: MessageDatabase;
  router: Pick<Router, 'currentRoute' | 'push'>;
  /** Tells something in passing. */
  mesBox(text: string): void;
}

export interface HeadInfo {
  /** The remark name, else the nick name; may be empty. */
  name: string;
  img_url: string;
}

/** Names and pictures of users and groups. */
export interface HeadInfoPort {
  /** Chat type 2 is a group, everything else a user. */
  getHeadInfo(id: Id, chatType: number | string): Promise<HeadInfo>;
  /** For a group, or with the kind `userById` for a user. */
  addAndUpdateInStroe(id: string, picture: string | undefined, name: string | undefined, kind?: 'userById'): void;
  deletGrpInStroe(groupId: string): void;
}

export interface GroupServicePort {
  /** The group's name, or one made of four members' names; empty without either. */
  getGroupName(groupId: Id): Promise<string>;
  getGroupType(groupId?: Id): Promise<{ group_type: number | null; srv_attributes: string | null } | undefined>;
  /**
   * Stores an unknown group with its members. False when the user is not in it; true also while the server can't be asked,
   * which is tried again then until it answers.
   */
  ensureGroup(groupId: Id): Promise<boolean>;
}

export interface ContactsPort {
  /** Ends with the window's first friend list, or when there can be none. The store holds the friends then. */
  waittingFetchContact(): Promise<void>;
  /** Fetches the friend list anew. False while the server can't be asked: nobody is to be taken for a stranger then. */
  syncContacts(): Promise<boolean>;
}

export interface ChangedGroupsPort {
  /**
   * What is stored of the group holds no longer. Ends once that is noted: then the group is fetched anew until that
   * succeeds, also after a restart.
   */
  add(groupId: Id): Promise<void>;
  /** Fetches them now. False when some must wait for another try, which comes by itself. */
  fetch(): Promise<boolean>;
}

export interface GroupsPort {
  /** Reads the members of the user's teams anew into `teamMemberIds`. */
  handleUpdateTeamMemberId(): Promise<void>;
}

/** What the social network knows about the user and a group. */
export interface GroupHelperPort {
  /** The standing hints that the group's chat shows. */
  getGroupTipRule(groupId: string): Promise<{ needEncrypt: boolean; needGlobal: boolean }>;
  /** Takes the group out of those that the user keeps. False when the server doesn't do it. */
  removeFromMyGroups(groupId: string): Promise<boolean>;
}

/** The texts of notices in group chats. */
export interface GroupNotifyTextPort {
  /** Brings the stored group up to date first. Empty: the notice is not shown. */
  buildMemberNotifyText(notice: Pick<MemberNotice, 'content'>): Promise<string>;
  buildGroupInfoNotifyText(notice: GroupNotice): Promise<string | undefined>;
  isAboutSelf(notice: MemberNotice | GroupNotice): boolean;
}

/** The social-network side, as `createSocialNetwork` gives it. */
export interface SocialPort {
  /**
   * Once the user's database is open, and again for `orvane-loginSns`: signs in to the social network and the push
   * channel and brings contacts and groups in step. Never fails.
   */
  login(): Promise<void>;
  /** The push channel goes on with a new access token. */
  setAccessToken(accessToken: string): Promise<void>;
  /** At `orvane-logout`. Nobody has to wait for what it does. */
  logout(): void;
  readonly headInfo: HeadInfoPort;
  readonly groupService: GroupServicePort;
  readonly contacts: ContactsPort;
  readonly groups: GroupsPort;
  readonly changedGroups: ChangedGroupsPort;
  readonly groupNotifyText: GroupNotifyTextPort;
  readonly groupHelper: GroupHelperPort;
}
