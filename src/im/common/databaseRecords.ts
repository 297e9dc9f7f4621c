/*
 * Ties the columns of the message database to the field names that callers use, and names the
 * columns that queries read. Each map goes from column to field: `satisfies` checks its columns
 * against the table, while `as const` keeps the field names literal, so that `Given` and `Whole`
 * can build record types from them. The column lists give `database.ts` its row types in the same
 * way, so a change to a map or list here also changes what the database's methods accept or
 * return.
 */
import type { Id } from '@/common/socialNetwork';
import type { Column, Table } from './databaseTables';

/**
 * Passed on so that `database.ts` can take `Id` from here together with the record types.
 */
export type { Id };

/** What a caller has from a server or a page. What is left out is stored as NULL. */
export type Value = string | number | boolean | null | undefined;

/** A record with the fields that a list below names. */
export type Given<Fields extends Readonly<Record<string, string>>> = Partial<Whole<Fields>>;

/** The same from who has all of it, and is to forget nothing that is new. */
export type Whole<Fields extends Readonly<Record<string, string>>> = { [F in Fields[keyof Fields]]: Value };

/**
 * Columns are optional, so a map may leave some out, but a key that is no column of the table
 * fails to compile. The field names are plain strings here: a misspelt one shows up only where a
 * caller's object doesn't fit.
 */
type Fields<T extends Table> = { readonly [C in Column<T>]?: string };

/** Each column of a message with the field that fills it. */
export const MESSAGE = {
  sender_id: 'senderId',
  user_id: 'userId',
  msg_id: 'msgId',
  chat_type: 'chatType',
  msg_content: 'msgContent',
  msg_date: 'msgDate',
  msg_status: 'msgStatus',
  send_msg_status: 'sendMsgStatus',
  msg_content_type: 'msgContentType',
  sender_name: 'msgSenderName',
  receicer_id: 'msgReceicerId',
  msg_data1: 'extraData',
  pic_mts_url: 'picMtsUrl',
  pic_forward_url: 'picForwardUrl',
  seq: 'seq',
  media_size: 'mediaSize',
  media_remark: 'mediaRemark',
  mts_download_status: 'mtsDownloadStatus',
  msg_info_type: 'msgInfoType',
  media_time: 'mediaTime',
  msg_crypto_version: 'cryptoVersion',
  msg_iv: 'iv',
  msg_file_key: 'filekey',
  msg_file_mid: 'fileMid',
  pic_length_width: 'picLengthWidth',
  media_url: 'mediaUrl',
  media_thumbnail: 'mediaThumbnail',
} as const satisfies Fields<'t_message'>;

/**
 * `insertRevoke` demands none of these fields by type, so a missing `msgId` isn't noticed when
 * compiling.
 */
export const REVOKE = {
  conversation_id: 'conversationId',
  msg_id: 'msgId',
  content: 'content',
} as const satisfies Fields<'t_msg_revoke'>;

/**
 * `send_message_status` here and `send_msg_status` of a message are different columns but take the
 * same field, `sendMsgStatus`.
 */
export const CONVERSATION = {
  user_id: 'userId',
  msg_id: 'msgId',
  last_message: 'lastMessage',
  last_message_date: 'lastMessageDate',
  message_unread_number: 'messageUnreadNumber',
  chat_type: 'chatType',
  grp_name_type: 'grpNameType',
  message_type: 'msgTypeValue',
  send_message_status: 'sendMsgStatus',
} as const satisfies Fields<'t_conversation'>;

/**
 * The keys also shape the rows of `queryFriendNotifies`: a column added here becomes part of their
 * type too.
 */
export const USER = {
  user_id: 'userId',
  image_url: 'imageUrl',
  image_url_download: 'imageUrlDownload',
  nick_name: 'nickName',
  need_verify: 'needVerify',
  gender: 'gender',
  national_code: 'nationalCode',
  site_id: 'siteId',
  age_group_flag: 'ageGroupFlag',
  phone_number: 'phoneNumber',
  is_friend: 'isFriend',
  black_list_state: 'blackList',
  remark_name: 'remarkName',
  relation: 'relation',
  account: 'account',
  login_id: 'loginID',
} as const satisfies Fields<'t_user'>;

/** A user known from another site's notice. */
export const SITE_USER = {
  user_id: 'userId',
  image_url: 'imageUrl',
  image_url_download: 'imageUrlDownload',
  nick_name: 'nickName',
  site_id: 'siteId',
  national_code: 'nationalCode',
} as const satisfies Fields<'t_user'>;

/**
 * The person's id comes from `frdId`, not `userId`. `image_download_url` has its words in another
 * order than `image_url_download` of `t_user`, though both are filled from `imageUrlDownload`.
 */
export const FRIEND_NOTIFY = {
  user_id: 'frdId',
  image_url: 'imageUrl',
  image_download_url: 'imageUrlDownload',
  nick_name: 'nickName',
  phone_digest: 'phoneDigest',
  type: 'type',
  notifiedSide: 'notifiedSide',
  send_time: 'sendTime',
  newly_recieved_notify: 'newlyRecievedNotify',
} as const satisfies Fields<'t_user_notify'>;

/**
 * The id is spelled `userID` here, while the request itself has it in `frdId`.
 * `queryFriendNotifyNotes` doesn't return `type` and `send_time`.
 */
export const FRIEND_NOTIFY_NOTE = {
  user_id: 'userID',
  note: 'note',
  sender: 'sender',
  type: 'type',
  send_time: 'sendTime',
} as const satisfies Fields<'t_user_notify_note'>;

/**
 * `userID` ends up as the group's manager. `LISTED_GROUP` fills the same table from other names,
 * such as `grpManagerUID` for the manager and `state` for `group_state`, so the two kinds of
 * record can't stand in for each other.
 */
export const GROUP = {
  group_id: 'grpID',
  manager_id: 'userID',
  group_name: 'grpName',
  group_type: 'grpTags',
  group_image_url: 'grpImgUrl',
  site_id: 'siteID',
  national_code: 'nationalCode',
  group_flag: 'groupFlag',
  qr_expire_time: 'qrExpireTime',
  create_time: 'createTime',
  cross_site: 'crossSite',
  invitation_need_approval: 'invitationNeedApproval',
  group_image_download_url: 'imageURLDownload',
  qr_code: 'qrCode',
  group_member_version: 'grpMbVersion',
  group_state: 'groupState',
  srv_attributes: 'attributes',
  save_to_group_mode: 'saveToGroupMode',
} as const satisfies Fields<'t_group'>;

/** A group as the social-network service lists it. */
export const LISTED_GROUP = {
  group_id: 'grpID',
  group_name: 'grpName',
  group_type: 'grpTags',
  group_image_url: 'imageURL',
  create_time: 'createTime',
  srv_attributes: 'srvAttributes',
  group_state: 'state',
  manager_id: 'grpManagerUID',
  site_id: 'siteID',
  cross_site: 'crossSite',
  group_flag: 'setFlags',
} as const satisfies Fields<'t_group'>;

/**
 * Holds two people: `user_…` and `change_user_…`, whose site and country stand under `initiator_…`
 * and `chg_user_…`. `setGroupNotify` and `deleteGroupNotify` name a notice by the group and both
 * of their ids.
 */
export const GROUP_NOTIFY = {
  type: 'type',
  user_id: 'userId',
  user_nickname: 'userNickname',
  user_image_url: 'userImageUrl',
  newly_recieved_notify: 'newlyRecievedNotify',
  group_id: 'groupId',
  group_name: 'groupName',
  send_time: 'sendTime',
  change_user_id: 'changeUserId',
  change_user_nick_name: 'changeUserNickName',
  change_user_image_url: 'changeUserImageUrl',
  add_type: 'addType',
  invite_note: 'inviteNote',
  initiator_site_id: 'initiatorSiteId',
  initiator_national_code: 'initiatorNationalCode',
  chg_user_site_id: 'chgUserSiteId',
  chg_user_national_code: 'chgUserNationalCode',
} as const satisfies Fields<'t_group_notify'>;

/** What `setGroupInfoRow` changes. */
export const GROUP_INFO = {
  create_time: 'createTime',
  cross_site: 'crossSite',
  manager_id: 'grpManagerUID',
  group_member_version: 'grpMbVersion',
  group_type: 'grpTags',
  invitation_need_approval: 'invitationNeedApproval',
  qr_code: 'qrCode',
  qr_expire_time: 'qrExpireTime',
  site_id: 'siteID',
  srv_attributes: 'srvAttributes',
  national_code: 'rCY',
} as const satisfies Fields<'t_group'>;

/** A member as the social-network service lists it. */
export interface GroupMember {
  /**
   * The one field that a member must have.
   */
  mbUID: Id;
  /** The member's own nick name. */
  userNickname?: Value;
  /** The nick name in the group. */
  mbNickName?: Value;
  joinTime?: Value;
  /**
   * This and the fields below have no column in `MEMBER`; they tell about the member's user.
   * `USER` spells some of them differently: `imageUrl`, `imageUrlDownload`, `siteId`.
   */
  imageURL?: Value;
  imageURLDownload?: Value;
  siteID?: Value;
  ageGroupFlag?: Value;
}

/**
 * `grpID` and `name` are not fields of `GroupMember`: the id comes from the group around the list,
 * and the name has to be set before a member fits this map.
 */
export const MEMBER = {
  group_id: 'grpID',
  user_id: 'mbUID',
  user_group_nickname: 'name',
  join_time: 'joinTime',
} as const satisfies Fields<'t_group_member'>;

/** Columns that the queries read, in their order. */
export const MESSAGE_COLUMNS = [
  'user_id', 'msg_id', 'chat_type', 'msg_status', 'send_msg_status', 'msg_content_type', 'msg_content', 'msg_date',
  'sender_id', 'receicer_id', 'sender_name', 'seq',
] as const satisfies Column<'t_message'>[];

/**
 * Every column of `MESSAGE`, and also `_id` and `revoke_time`, which no inserted record fills.
 * `PageRow` has `seq` as text because a JavaScript number is exact only up to 2^53 - 1:
 * 9007199254740993 would become 9007199254740992. `_id` and `seq` of the oldest row are what
 * `queryMessagesBefore` takes to go on.
 */
export const PAGE_COLUMNS = [
  '_id', 'user_id', 'chat_type', 'msg_status', 'send_msg_status', 'msg_content_type', 'msg_content', 'msg_date',
  'msg_id', 'sender_id', 'receicer_id', 'sender_name', 'seq', 'pic_mts_url', 'pic_forward_url', 'media_size',
  'media_remark', 'mts_download_status', 'msg_info_type', 'media_time', 'msg_crypto_version', 'msg_iv', 'msg_file_key', 'msg_file_mid',
  'pic_length_width', 'media_thumbnail', 'revoke_time', 'media_url', 'msg_data1',
] as const satisfies Column<'t_message'>[];

/**
 * The same nine columns that `CONVERSATION` fills, so a new one has to be added in both places to
 * be stored and read back.
 */
export const CONVERSATION_COLUMNS = [
  'user_id', 'msg_id', 'last_message', 'last_message_date', 'chat_type', 'message_unread_number', 'grp_name_type',
  'message_type', 'send_message_status',
] as const satisfies Column<'t_conversation'>[];

export const USER_COLUMNS = [
  'image_url', 'remark_name', 'nick_name', 'user_id', 'is_friend', 'national_code', 'site_id', 'account', 'login_id',
] as const satisfies Column<'t_user'>[];

/**
 * Unlike the lists for `queryUser` and `queryFriends`, this one has the phone number.
 */
export const FOUND_USER_COLUMNS = [
  'user_id', 'phone_number', 'nick_name', 'remark_name', 'image_url', 'site_id', 'national_code',
] as const satisfies Column<'t_user'>[];

/**
 * `is_friend` isn't among them, so when `queryFriends` is called without a flag, its rows don't
 * tell friends from other users.
 */
export const FRIEND_COLUMNS = [
  'image_url', 'remark_name', 'nick_name', 'user_id', 'relation', 'black_list_state', 'national_code', 'site_id',
] as const satisfies Column<'t_user'>[];

/**
 * Without `group_state` and the member version; `queryMemberVersion` gives those.
 */
export const GROUP_COLUMNS = [
  'group_id', 'group_name', 'group_image_url', 'manager_id', 'group_type', 'save_to_group_mode', 'srv_attributes',
  'national_code', 'site_id', 'group_flag', 'cross_site', 'invitation_need_approval',
] as const satisfies Column<'t_group'>[];

/**
 * Has the state and creation time that `GROUP_COLUMNS` lacks, but neither site nor country, which
 * `queryGroupSite` gives for a single group.
 */
export const GROUP_LIST_COLUMNS = [
  'group_id', 'group_name', 'group_image_url', 'group_type', 'create_time', 'srv_attributes', 'group_state',
  'save_to_group_mode', 'manager_id',
] as const satisfies Column<'t_group'>[];
