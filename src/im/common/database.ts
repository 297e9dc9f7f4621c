import { serviceKey } from '@/framework/common/service';
import { MAIN_WINDOW } from '@/framework/common/windows';
import type {
  CONVERSATION, CONVERSATION_COLUMNS, FOUND_USER_COLUMNS, FRIEND_COLUMNS, FRIEND_NOTIFY, FRIEND_NOTIFY_NOTE, Given,
  GROUP, GROUP_COLUMNS, GROUP_INFO, GROUP_LIST_COLUMNS, GROUP_NOTIFY, GroupMember, Id, LISTED_GROUP, MESSAGE,
  MESSAGE_COLUMNS, PAGE_COLUMNS, REVOKE, SITE_USER, USER, USER_COLUMNS, Value,
} from './databaseRecords';
import type { Column, Row, Table } from './databaseTables';

type Rows<T extends Table, C extends Column<T> = Column<T>> = Promise<Pick<Row<T>, C>[]>;

/** A message without `seq` gets the next number of its conversation. */
export type MessageInsert = Given<typeof MESSAGE> & { userId: Id };
export type ConversationInsert = Given<typeof CONVERSATION> & { userId: Id };

type StoredMessageColumn =
  | (typeof MESSAGE_COLUMNS)[number]
  | 'media_remark'
  | 'mts_download_status'
  | 'media_url'
  | 'media_thumbnail';

/** A message of an open chat, with every digit of its `seq`. */
export type PageRow = Pick<Row<'t_message'>, Exclude<(typeof PAGE_COLUMNS)[number], '_id' | 'seq'>> & {
  _id: number;
  seq: string;
};

/** A conversation with the names and pictures that its row in the list shows. */
export type ListedConversation = Pick<Row<'t_conversation'>, (typeof CONVERSATION_COLUMNS)[number]> &
  Pick<Row<'t_user'>, 'nick_name' | 'remark_name' | 'image_url'> &
  Pick<Row<'t_group'>, 'group_name' | 'group_image_url' | 'group_type' | 'srv_attributes' | 'manager_id'>;

/** A friend request with its person, as far as anybody fills the columns. */
type FriendNotifyRow = Pick<Row<'t_user_notify'>, Exclude<keyof typeof FRIEND_NOTIFY, Column<'t_user'>>> &
  Pick<Row<'t_user'>, keyof typeof USER>;

/** How far the received messages of all conversations are stored. */
export interface ReceivedMark {
  version: Value;
  seq: Value;
}

export interface DatabaseState {
  /** False where no key could be had: this session's messages are kept in memory and end with it. Tell the user. */
  stored: boolean;
  /** Names of the files that could not be read and were kept aside; new ones were begun. Tell the user. */
  putAside: string[];
}

/** Writes fail whole or succeed whole, also those of many rows. */
export interface DbInsert {
  insertMessage(message: MessageInsert): Promise<void>;
  /**
   * Stores messages in their order, and with them the mark up to which the received ones reach and their conversations as
   * they are shown now: all, or nothing.
   */
  insertMessages(messages: MessageInsert[], mark?: ReceivedMark, conversations?: ConversationInsert[]): Promise<void>;
  /** Takes the place of the message that has its id, as the newest of its conversation unless it has a `seq`. */
  replaceMessage(message: MessageInsert): Promise<void>;
  /** In place of the earlier draft, if there is one; an empty text only removes it. */
  saveDraft(conversationId: Id, text: string): Promise<void>;
  insertRevoke(revoke: Given<typeof REVOKE>): Promise<void>;
  saveConversation(conversation: ConversationInsert): Promise<void>;
  /** A `siteId` of -1 stands for the signed-in user's own country and site. */
  saveUser(user: Given<typeof USER> & { userId: Id }): Promise<void>;
  saveUsers(users: (Given<typeof USER> & { userId: Id })[]): Promise<void>;
  saveFriendNotify(notify: Given<typeof FRIEND_NOTIFY> & { frdId: Id }): Promise<void>;
  insertFriendNotifyNote(note: Given<typeof FRIEND_NOTIFY_NOTE> & { userID: Id }): Promise<void>;
  /** Stores the members of `userList` too. Without `saveToGroupMode` the stored one stays. */
  saveGroup(group: Given<typeof GROUP> & { grpID: Id; userList: GroupMember[] }): Promise<void>;
  saveGroups(groups: (Given<typeof LISTED_GROUP> & { grpID: Id })[]): Promise<void>;
  saveGroupNotifies(notifies: Given<typeof GROUP_NOTIFY>[]): Promise<void>;
  /** Stores members and what is new about their users. Members who are not in the list stay. */
  saveGroupMembers(group: { grpID: Id; userList: GroupMember[] }): Promise<void>;
  /** Fails when one of the users is stored already. */
  insertSiteUsers(users: (Given<typeof SITE_USER> & { userId: Id })[]): Promise<void>;

  /* Nothing calls these yet. */

  insertDraft(conversationId: Id, text: string): Promise<void>;
  saveVersion(name: string, version: Value, time?: Value): Promise<void>;
}

export interface DbDelete {
  deleteGroup(groupId: Id): Promise<void>;
  deleteMember(userId: Id, groupId: Id): Promise<void>;
  deleteAllMembers(groupId: Id): Promise<void>;
  /** The draft goes too. */
  deleteConversationMessages(conversationId: Id): Promise<void>;
  deleteMessage(msgId: Id): Promise<void>;
  deleteDraft(conversationId: Id): Promise<void>;
  deleteRevokesOf(conversationId: Id): Promise<void>;
  deleteConversationRow(conversationId: Id): Promise<void>;
  deleteAssistantConversation(): Promise<void>;
  deleteFriendNotify(userId: Id): Promise<void>;
  deleteAddedFriendNotify(userId: Id): Promise<void>;
  deleteGroupNotify(notify: { grpID: Id; userID: Id; changeUserId: Id }): Promise<void>;
  deleteGroupNotifiesOf(groupId: Id): Promise<void>;
  /** The user's own invitations stay: they stand on a page of their own. */
  deleteAllGroupNotifies(): Promise<void>;
}

/** Every query gives a list of rows, also where one row is asked for. Drafts are no messages here. */
export interface DbQuery {
  queryMessage(msgId: Id): Rows<'t_message', StoredMessageColumn>;
  queryMessagesByIds(msgIds: Id[]): Rows<'t_message', StoredMessageColumn>;
  /**
   * The newest messages of a conversation, or those before the oldest one that the caller holds; newest first. Messages
   * that come or go meanwhile neither repeat nor hide any.
   */
  queryMessagesBefore(conversationId: Id, size: number, oldest?: Pick<PageRow, 'seq' | '_id'>): Promise<PageRow[]>;
  queryCipherMessages(chatType: number, conversationId: Id): Rows<'t_message', 'msg_data1'>;
  queryDraft(conversationId: Id): Rows<'t_message', 'msg_content'>;
  /** Looks through notifications only: the tip on a failed message has that message's id as its content. */
  queryMessagesByContent(content: string): Rows<'t_message', (typeof MESSAGE_COLUMNS)[number]>;
  queryTipStatuses(conversationId: Id, sendStates: number[]): Rows<'t_message', 'send_msg_status'>;

  /** A part of the conversations, the latest first, with what is stored of their users and groups. */
  queryConversationList(from: number, count: number): Promise<ListedConversation[]>;
  queryAssistantConversations(): Rows<'t_conversation'>;

  queryUser(userId: Id): Rows<'t_user', (typeof USER_COLUMNS)[number]>;
  queryUserName(userId: Id): Rows<'t_user', 'nick_name' | 'remark_name' | 'image_url_download'>;
  queryUserHead(
    userId: Id,
  ): Rows<'t_user', 'user_id' | 'nick_name' | 'remark_name' | 'image_url_download' | 'image_url'>;
  queryUserSite(userId: Id): Rows<'t_user', 'national_code' | 'site_id'>;
  /** Friends have the flag 0. Without a flag every stored user is given. */
  queryFriends(isFriend?: number): Rows<'t_user', (typeof FRIEND_COLUMNS)[number]>;
  queryUsersByIds(userIds: Id[]): Rows<'t_user'>;
  queryAllUsers(): Rows<'t_user'>;

  queryGroup(groupId: Id): Rows<'t_group', (typeof GROUP_COLUMNS)[number]>;
  queryGroupRow(groupId: Id): Rows<'t_group'>;
  queryGroupHead(groupId: Id): Rows<'t_group', 'group_name' | 'group_image_url' | 'group_image_download_url'>;
  queryGroupSite(groupId: Id): Rows<'t_group', 'national_code' | 'site_id'>;
  queryMemberVersion(groupId: Id): Rows<'t_group', 'group_member_version' | 'group_state'>;
  queryGroupList(): Rows<'t_group', (typeof GROUP_LIST_COLUMNS)[number]>;
  queryAllGroups(): Rows<'t_group'>;
  /** In the order in which they joined. What is known of a member's user is null where the user is not stored. */
  queryMembers(
    groupId: Id,
  ): Promise<(Row<'t_group_member'> & Pick<Row<'t_user'>, 'site_id' | 'national_code' | 'remark_name' | 'nick_name'>)[]>;
  queryMemberUsers(groupId: Id): Rows<'t_user', 'user_id' | 'nick_name' | 'image_url'>;
  queryMembersWithGroup(
    groupId: Id,
  ): Promise<(Row<'t_group_member'> & Pick<Row<'t_group'>, 'group_name' | 'group_type'>)[]>;
  queryMembershipsOfUser(userId: Id): Rows<'t_group_member'>;

  queryGroupNotifies(): Rows<'t_group_notify', keyof typeof GROUP_NOTIFY>;
  /** Notices of stored users, the latest first. Where notice and user have the same column, the user's counts. */
  queryFriendNotifies(): Promise<FriendNotifyRow[]>;
  queryFriendNotifyNotes(): Rows<'t_user_notify_note', 'user_id' | 'note' | 'sender'>;
  queryUnreadFriendNotifies(): Rows<'t_user_notify'>;

  queryVersion(name: string): Rows<'t_version'>;
  /** Groups with a version "at_…" of 1 that isn't older than 30 days. */
  queryMentioningGroups(): Promise<{ group_id: string }[]>;
  /** Groups with a version "changed_…" of 1: they are to be fetched anew. */
  queryChangedGroups(): Promise<{ group_id: string }[]>;
  queryRevokedContent(msgId: Id): Rows<'t_msg_revoke', 'content'>;

  /* Nothing calls these yet. */

  /** Pages count from 1. Without a conversation the page is one of all messages. */
  queryMessagePage(
    page: number,
    size: number,
    orderColumn?: Column<'t_message'>,
    direction?: 'ASC' | 'DESC',
    conversationId?: Id,
  ): Promise<PageRow[]>;
  /** The latest first. */
  queryConversations(): Rows<'t_conversation', (typeof CONVERSATION_COLUMNS)[number]>;
  /** The conversation whose last message it is. */
  queryConversationByMsg(msgId: Id): Rows<'t_conversation'>;
  queryUsersBy(column: Column<'t_user'>, value: Value): Rows<'t_user', (typeof FOUND_USER_COLUMNS)[number]>;
  queryGroupManagerName(groupId: Id): Rows<'t_user', 'nick_name' | 'remark_name'>;
  queryMember(groupId: Id, userId: Id): Rows<'t_group_member'>;
}

/** An update that finds no row changes nothing and succeeds. */
export interface DbUpdate {
  /** Sets the time too, to now where none is given, and the number only where one is given. */
  setSendStatus(state: { msgid: Id; status: number; seq?: Value; sendedTime?: number }): Promise<void>;
  failAllSending(): Promise<void>;
  failIfSending(msgId: Id): Promise<void>;
  setMessageContent(content: Value, msgId: Id): Promise<void>;
  setThumbnail(thumbnail: Value, msgId: Id): Promise<void>;
  /** The path of the smaller copy that chats show. */
  setMediaUrl(path: Value, msgId: Id): Promise<void>;
  setDownloadStatus(state: number, msgId: Id): Promise<void>;
  setMediaResult(result: {
    msgId: Id;
    state: Value;
    mid: Value;
    url: Value;
    forwardUrl: Value;
    infoType: Value;
    duration: Value;
    cryptoVersion: Value;
    iv: Value;
    filekey: Value;
    content: Value;
  }): Promise<void>;
  setRevoked(revoke: { revokeTime: Value; msgContentType: Value; msgContent: Value; msgId: Id }): Promise<void>;

  setConversationDraft(conversationId: Id, text: string): Promise<void>;
  setConversationUnread(conversationId: Id, count: number): Promise<void>;

  setUserRelation(user: {
    userId: Id;
    isFriend?: Value;
    relation?: Value;
    blacklist?: Value;
    nationalCode?: Value;
    siteId?: Value;
  }): Promise<void>;
  setFriendship(user: { uid: Id; isFriend?: Value; relation?: Value }): Promise<void>;
  setUserProfile(user: {
    userID: Id;
    imageURL?: Value;
    imageURLDownload?: Value;
    nickName?: Value;
    nationalCode?: Value;
    siteId?: Value;
    loginID?: Value;
    userAccount?: Value;
  }): Promise<void>;
  setUserNick(user: { userId: Id; nickName: Value }): Promise<void>;
  setUserImageDownload(user: { userId: Id; imageUrlDownload: Value }): Promise<void>;
  setBlackListState(user: { userId: Id; blackListState: Value }): Promise<void>;
  setRemarkName(remarkName: Value, userId: Id): Promise<void>;

  /** A group that the user has left (state 1) is no longer a saved one. */
  setGroupState(group: { grpID: Id; state: Value }): Promise<void>;
  setGroupName(group: { grpID: Id; groupName: Value }): Promise<void>;
  setGroupManager(group: { grpID: Id; managerId: Value }): Promise<void>;
  setGroupImageDownload(group: { grpID: Id; imageUrlDownload: Value }): Promise<void>;
  setInvitationApproval(group: { groupId: Id; invite: Value }): Promise<void>;
  /** Ordinary groups only. */
  setSaveToGroupMode(groupId: Id, mode: number): Promise<void>;
  setCrossSite(groupId: Id, crossSite: Value): Promise<void>;
  setGroupInfoRow(group: Given<typeof GROUP_INFO> & { grpID: Id }): Promise<void>;

  setMemberNickname(nickName: Value, userId: Id, groupId: Id): Promise<void>;
  /** The user's own name for somebody may be stored in place of what the person is called in the groups. */
  restoreMemberNickname(nickName: Value, userId: Id, remark: string): Promise<void>;
  setFriendNotify(notify: { frdId: Id; type: Value; newlyRecievedNotify: Value }): Promise<void>;
  setGroupNotify(notify: {
    grpID: Id;
    userID: Id;
    changeUserId: Id;
    type: Value;
    newlyRecievedNotify: Value;
  }): Promise<void>;

  /* Nothing calls these yet. */

  setCipherText(text: { msgId: Id; msgContent: Value }): Promise<void>;
  setForwardUrl(url: Value, msgId: Id): Promise<void>;
  setMtsUrl(url: Value, msgId: Id): Promise<void>;
  setDraftContent(conversationId: Id, text: string): Promise<void>;
  setAssistantUnread(count: number): Promise<void>;
  setConversationText(msgId: Id, text: Value): Promise<void>;
  setConversationByKey(conversation: {
    latestMessage: Value;
    latestMessageDate: Value;
    messageUnreadNumber: Value;
    primaryKey: number;
  }): Promise<void>;
  setUserHead(user: { userId: Id; nickName?: Value; imageURL?: Value; imageURLDownload?: Value }): Promise<void>;
  setGroupBase(group: { grpID: Id; grpName?: Value; imageURL?: Value; state?: Value }): Promise<void>;
  setVersionRow(name: string, version: Value): Promise<void>;
}

/** Versions up to which the lists of the social-network service are known here. */
export interface VersionStore {
  setVersion(name: string, version: Value): Promise<void>;
  /** An empty text where nothing is stored or nothing was written for 30 days: ask for the whole list then. */
  getVersion(name: string): Promise<string>;
}

/** The signed-in user's encrypted message database. */
export interface MessageDatabase extends DbInsert, DbDelete, DbQuery, DbUpdate, VersionStore {
  /**
   * With a user id: closes what is open and opens this user's database; calls that come meanwhile wait for it. Without
   * one: the state of the open database, which is opened again if it was closed.
   */
  init(userId?: Id): Promise<DatabaseState>;
  /** Calls that come later open the same database again. */
  close(): Promise<void>;
}

export const MESSAGE_DATABASE = serviceKey<MessageDatabase>('message-database', MAIN_WINDOW);
