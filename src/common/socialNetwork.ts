import type { FoundUser } from './offers/im';

/** Ids are stored as text; numbers find them too. */
export type Id = string | number;

/** Lists come in pages; the version is the one to ask from next time. */
export interface ListReply {
  newVersion?: Id;
  /** Entries of all pages. */
  totalNum?: number;
}

export interface OtherUser {
  userID: Id;
  nickName?: string;
  imageURL?: string;
  imageURLDownload?: string;
  ageGroupFlag?: number;
  rCY?: string;
  siteID?: number;
}

export interface FriendEntry {
  frdUID: Id;
  /** 1: no friend any more. */
  state?: number;
  userType?: number;
  region?: { nationalCode?: string };
  rCY?: string;
  siteID?: number;
  imageURL?: string;
  nickName?: string;
  remarkName?: string;
  relation?: number;
}

export interface GroupEntry {
  grpID: Id;
  grpName?: string;
  /** 0 a chat group. */
  grpTags: number;
  /** 1: the user is not in the group any more. */
  state?: number;
  srvAttributes?: string;
  /** Four characters; the last is "1" for a chat group that the user saved. */
  setFlags?: string;
}

export interface MemberEntry {
  mbUID: Id;
  mbUIDStr: string;
  userID?: Id;
  /** 1: not in the group any more. */
  state?: number;
  siteID?: number;
  imageURL?: string;
  imageURLDownload?: string;
  /** The name in the group. */
  mbNickName?: string;
  userNickname?: string;
  joinTime?: Id;
  ageGroupFlag?: number;
}

export interface GroupInfo {
  grpID: Id;
  grpManagerUID?: Id;
  grpName?: string;
  grpTags?: number;
  image_url?: string;
  siteID?: number;
  rCY?: string;
  setFlags?: string;
  qrExpireTime?: Id;
  createTime?: Id;
  crossSite?: number;
  invitationNeedApproval?: number;
  imageURLDownload?: string;
  qrCode?: string;
  grpMbVersion?: Id;
  srvAttributes?: string;
}

/** A friend request between the user and somebody else. */
export interface FriendRequestEntry {
  frdUID: Id;
  frdImageURL?: string;
  frdImageURLDownload?: string;
  frdNickName?: string;
  frdPhoneDigest?: string;
  /** 0: the user sent it, 1: the user got it. */
  notifiedSide: number;
  /** The last one is as things stand; nothing of a request that was deleted. */
  frdAddNotes?: { note?: string; sendTime?: Id; type?: number }[];
  deleteBySelf?: number;
  frdOrigin?: { rCY: string; siteID: number };
  myOrigin?: { rCY: string; siteID: number };
}

/** What waits for the user's yes: an invitation into a group, or somebody who wants to join the user's own. */
export interface GroupRequestEntry {
  grpID: Id;
  grpName?: string;
  /** Below 19: something else that has happened to a group. */
  action: number;
  operTime: Id;
  /** How somebody came by themselves; nothing for whom a member brings. */
  addType?: number;
  inviteNote?: string;
  initiatorUID: Id;
  userNickName?: string;
  userImageURL?: string;
  initiatorSiteID?: number;
  initiatorRCY?: string;
  /** Whom the member brings. */
  chgUserID?: Id;
  chgUserNickName?: string;
  chgUserImageUrl?: string;
  chgUserSiteID?: number;
  chgUserRCY?: string;
}

/** What came of bringing people into a group. */
export interface InvitationReply {
  /** 0: done, as far as nobody is named below. */
  result?: number;
  failUserList?: Id[];
  /** Those who don't want to. */
  failUserCauses?: { userID: Id }[];
}

/** The operations of the social-network service with what each replies. */
export interface SnsReplies {
  'ISNS/LoginSNS': object;
  /** The same, as the desk writes it. */
  'ISNS/loginSNS': object;
  'ISNS/logoutSNS': { result?: number };
  'ISNS/FindUserV2': { findUserInfo?: FoundUser[] };
  'ISNS/getOtherUserInfo': {
    otherUserInfo?: Omit<OtherUser, 'userID'> & { loginID?: string; userAccount?: string };
    otherUserInfoList?: OtherUser[];
  };
  'IFriend/getUserSNSInfo': { userSNSInfo?: { privacySetFlags?: string } };
  'IFriend/updateUserSNSInfo': object;
  'IFriend/getUserFrdInfoList': ListReply & { userFrdInfoList?: FriendEntry[] };
  'IFriend/getFrdNotifyList': { frdAddNotifyList?: FriendRequestEntry[]; lastUpdateTime?: Id; hasMore?: number };
  'IFriend/delFrdNotifyList': object;
  'IFriend/addFriend': { result?: number };
  'IFriend/addFriendV2': { result?: number };
  'IFriend/replyAddFrd': { result?: number };
  'IFriend/delFriend': object;
  'IFriend/updateUserFrdSettings': object;
  'IGroup/GetUserGrpList': ListReply & { userGroupList?: GroupEntry[] };
  'IGroup/getGrpMemberList': ListReply & { grpMemberList?: MemberEntry[] };
  'IGroup/getGroupInfo': { groupInfo?: GroupInfo };
  'IGroup/updateGroupInfo': object;
  'IGroup/delGrpMember': object;
  'IGroup/transferGroup': object;
  'IGroup/quitGroup': object;
  'IGroup/DismissGroup': object;
  'IGroup/updateUserGrpSettings': { setFlags?: string };
  'IGroup/getUserGrpSettings': { setFlags?: string };
  'IGroup/createGroup': InvitationReply & { grpID?: Id };
  'IGroup/applyForJoinGrp': { result?: number };
  'IGroup/inviteToJoinGrp': InvitationReply;
  'IGroup/findGroup': { group?: { grpID: Id; grpName?: string }; firstMemberList?: MemberEntry[] };
  'IGroup/getGrpNotifyList': { groupNotifyList?: GroupRequestEntry[]; hasMore?: number };
  'IGroup/delGrpNotifyList': object;
  'IGroup/agreeToJoinGrp': object;
  'IGroup/approveGrpApply': { result?: number };
}

export type SnsOperation = keyof SnsReplies;

export type ReplyName<Operation extends SnsOperation> = Operation extends `${string}/${infer Name}`
  ? `${Capitalize<Name>}Rsp`
  : never;

export type SnsAnswer<Operation extends SnsOperation> = {
  /** 0: done. */
  resultCode: number;
  CException?: { errorCode?: Id; errorDesc?: string };
} & { [Name in ReplyName<Operation>]?: SnsReplies[Operation] };

/** `userID` is added. `rCY`, `frdrCY` or the first user's `rCY` send the request to that country's server. */
export interface SnsBody {
  rCY?: string;
  frdrCY?: string;
  otherUserList?: { dstUserID: string; srcType: number; rCY?: string }[];
  [field: string]: unknown;
}
