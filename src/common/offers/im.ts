import { serviceKey } from '@/framework/common/service';
import type { ChatType, ReceivedMessage } from '@/platform/im/common/types';

/* What messaging offers the others, through the injector of the main window. */

/** Somebody with whom the signed-in person is friends. */
export interface ContactItem {
  frdUID: string;
  nickName: string;
  remarkName: string;
  imageURL: string;
  /** 0: a friend on both sides. */
  relation: number;
  nationalCode?: string;
  siteId?: number;
  userAccount?: string;
  imageURLDownload?: string;
}

export interface GroupListItem {
  grpID: string;
  grpName: string;
  /** 0 a chat group, 5 a team or class. */
  grpTags: number;
  imageURL: string;
  createTime: string;
  srvAttributes: string;
  state: number;
  isFromMyTeam: true;
  grpManagerUID: string;
  saveToGroupMode: number;
}

/** Somebody who was looked up. */
export interface FoundUser {
  userID: string | number;
  nickName?: string;
  imageURL?: string;
  siteID?: number;
  rCY?: string;
  /** 1 and 2: a minor. */
  ageGroupFlag?: number;
  /** 1: nobody becomes a friend without being asked. */
  needVerify?: number;
}

interface SnsOutcome {
  /** 0: done. */
  resultCode: number;
  CException?: { errorCode?: string | number; errorDesc?: string };
}

interface ContactService {
  /** The friends after a synchronisation; the stored ones where the server can't be asked. */
  getUserContactList(): Promise<readonly ContactItem[]>;
  /** Nothing asks for them yet. */
  getGroupList(): Promise<readonly GroupListItem[]>;
  /** The user with this phone number, e-mail address or name; otherwise the key of a text that tells why there is none. */
  findUser(search: string): Promise<{ userInfo: FoundUser & { userID: string } } | { errInfo: string }>;
  getUserSNSInfo(body?: object): Promise<(SnsOutcome & { GetUserSNSInfoRsp?: { userSNSInfo?: { privacySetFlags?: string } } }) | undefined>;
  updateUserSNSInfo(body: { privacySetFlags: string }): Promise<SnsOutcome | undefined>;
}
export const CONTACT = serviceKey<ContactService>('Contact');

export interface SnsGroupApi {
  /** Nothing where it can't be had. `setFlags` says whether people of other sites may come in. */
  requestGroupInfo(groupId: string): Promise<{ siteID?: number; setFlags?: string } | undefined>;
  /** Nothing where no answer came. */
  requestInviteToJoinGrp(groupId: string, userIds: readonly string[]): Promise<SnsOutcome | undefined>;
}
export const SNS_GROUP_API = serviceKey<SnsGroupApi>('snsGroupApi');

/** Answers about groups. No other feature asks yet. */
interface GroupService {
  /** The group's name, or one made of its first members' names; empty without either. */
  getGroupName(groupId: string | number): Promise<string>;
  getGroupType(groupId?: string | number): Promise<{ group_type: number | null; srv_attributes: string | null } | undefined>;
  registerBubbleBar(view: unknown): void;
  registerServiceList(services: unknown): void;
}
export const GROUP_SERVICE = serviceKey<GroupService>('GroupService');

/** For meetings: invitations, and the lists from which their members are chosen. Nothing asks for it yet. */
interface GbRegist {
  sendMsg(text: string, userId: string): Promise<void>;
  /** Leaves nothing in the chat on either side. */
  sendMeetingInviteMsg(meeting: object, chat: { chatType: ChatType; id: string }): Promise<void>;
  getMeetingMsg(): ReceivedMessage | undefined;
  sendMeetingList(members: readonly unknown[]): void;
  getMeetingList(): readonly unknown[];
  /** Nobody ticked ends the choice: the members are forgotten too. */
  sendCheckedList(members: readonly unknown[]): void;
  getCheckedList(): readonly unknown[];
}
export const GB_REGIST = serviceKey<GbRegist>('GbRegist');

interface ImService {
  /** A login to the message server was tried, and there is no connection. */
  readonly isOffline: boolean;
  /** Tries the message server again, for a person who doesn't want to wait. */
  reconnect(): Promise<void>;
  /** The access code to files; empty where there is none to be had. */
  getMCode(): Promise<string>;
}
export const IM_SERVICE = serviceKey<ImService>('IMService');

/** Somebody chosen for a meeting, as one of several lists knows people. */
export type MeetingMember = Partial<Record<'user_id' | 'mbUID' | 'frdUID', string | number>>;

declare module '@/framework/common/events' {
  interface BusEvents {
    /* Nothing listens to these four yet. */

    /** Who was chosen on the page `meeting`, which nothing opens yet. */
    'send-check-member': [members: readonly MeetingMember[]];
    /** The choice on the page `meeting` is over; `from`: who had opened it. */
    'close-im-meeting': [from?: string];
    /** How many invitations of friends and groups wait to be looked at. */
    'get-invite': [count: number];
    /** The page of chats is there, and what it knows of groups with it. */
    'regist-group-service': [groups: GroupService];

    /** The person is in another group or class than before, or in one less, or one has another name or other members. */
    'groups-changed': [];
    /** Several logins to the message server have failed in a row. */
    'network-broken': [];
  }
}
