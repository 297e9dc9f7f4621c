import type { GROUP_NOTIFY } from '../common/databaseRecords';
import type { Row } from '../common/databaseTables';

/* What messaging's store holds and its pages show. */

/** An entry of the conversation list. */
export interface ConversationRecord {
  /** The peer or the group; for the group assistant `ASSISTANT_CONVERSATION_ID`. */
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
  /** What the member is called by the others. */
  userNickname?: string;
}

/** The group, or the peer, of the open chat. */
export interface CurrentGroup {
  site_id: number | null;
  /** Of a group: 13 characters, which say among others on which sites it has members. */
  group_flag: string | null;
  /** 1: its members live on several sites. */
  cross_site: number | null;
  /** 1: the manager has to agree to whom a member brings. */
  invitation_need_approval: number | null;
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
  imageUrl: string;
  nickName: string;
  remarkName: string;
  /** 0: the user sent it, 1: the user got it. */
  notifiedSide: number;
  type: number;
  sendTime: string;
  note: string;
}

/** An invitation into a group, or somebody who wants to join the user's own, as it is stored. */
export type GroupRequest = Pick<Row<'t_group_notify'>, keyof typeof GROUP_NOTIFY>;

/** A name with its picture, as the caches keep it. */
export interface HeadEntry {
  img: string;
  name: string;
}
