/** The module's own. */
export const MODULE_VERSION = '1.0.0';

/** What the module is told about the signed-in account and this device. */
export interface AccountInfo {
  uid: string;
  clientId: string;
  appid: string;
  appversion: string;
  regionId: string;
  protocolVer: string;
  mode: string;
  accesstoken: string;
  serviceid: string;
  channel: string;
  /** The user-data folder. */
  dataPath: string;
  serCountry: string;
  module: string;
  /** Of each category one device can be signed in at a time. */
  deviceCategory: string;
  subDeviceCategory: string;
  deviceId: string;
  deviceType?: string;
}

/** The servers of a country. */
export interface ImRoutes {
  ckmServerUrl?: string;
  mtsServerUrl?: string;
  trsServerUrl?: string;
  trsV2ServerUrl?: string;
  keyIndex?: string;
}

export interface LoginOptions {
  env?: string;
  /** Without an address in here, `getRzpByCountry` is asked for the account's country. */
  rzp?: ImRoutes;
  /** Not needed: the controller opens the connection and knows the proxy. */
  agent?: unknown;
}

export type ChatType = 'chat' | 'groupchat';

/** `code` of `onFail`. Every other code is a connection that was lost or couldn't be made. */
export const CONNECTION_CODE = {
  /** The new token goes in with `setAccountInfo`, and the module connects again. */
  TOKEN_EXPIRED: 4,
  LOGGED_OUT: 200,
  SIGNED_IN_ELSEWHERE: 1005,
  LOST: 1000,
  NOT_REACHED: 1001,
} as const;

export interface ConnectionFailure {
  code: number;
  /** With code 1005, the other device's kind: "phone", "pad", "pc". */
  peerSubDeviceCategory?: string;
}

export interface Acknowledgement {
  msgId: string;
  /** 1: sent. Anything else: refused or given up. */
  result: number;
  /** 0 when it wasn't sent. */
  seq: number;
}

/** A message as it arrives. Sequence numbers rise over all conversations; `version` is the same number. */
export interface ReceivedBase {
  msgId: string;
  /** "normal": a notice about a group. */
  chatType: ChatType | 'normal';
  /** In group chats the group's id and the user's, joined by "/"; in notices the group's alone. */
  sender: string;
  /** In group chats and notices the group. */
  receiver: string;
  seq: number;
  /** The number of the message before it in the conversation; 0 for the first. */
  preseq: number;
  version: number;
  /** Milliseconds since 1970, as digits. */
  ts: string;
  /** "retract": `sender` takes the message `retractMsgId` back; nothing else in here counts then. */
  action: '' | 'retract';
  retractMsgId: string;
}

export interface ReceivedText extends ReceivedBase {
  msgType: 'text';
  body: string;
  /** Ids of the members mentioned, each followed by "|". */
  refer: string;
}

export interface ReceivedCustom extends ReceivedBase {
  msgType: 'custom';
  content: string;
}

/**
 * What this very device has sent comes back without its content once it has reached the server, recalls too: the answer
 * may have been lost, with the program or the connection.
 */
export interface ReceivedEcho extends ReceivedBase {
  msgType: 'echo';
}

/** What couldn't be decrypted yet. It comes again under the same id and its own type once it can be read. */
export interface ReceivedCipher extends ReceivedBase {
  msgType: 'cipherText';
  channel: string;
  serviceid: string;
  chatKeyVersion: string;
  iv: string;
  ivEncode: string;
  content: string;
  contentEncode: string;
}

export interface ReceivedMedia extends ReceivedBase {
  msgType: 'socialim-mutimedia';
  infoType: 'image' | 'file' | 'audio' | 'video';
  fileUrl: string;
  forwardUrl: string;
  filekey: string;
  iv: string;
  cryptoVersion: string;
  size: string;
  mimeType: string;
  appName: string;
  lengthWidth: string;
  extraInfo: string;
}

/** A contact card from another kind of client. */
export interface ReceivedCard extends ReceivedBase {
  msgType: 'vcard-temp';
}

/** What a notice about members tells: `op`. */
export const MEMBER_OP = {
  CREATED: '0',
  DISMISSED: '1',
  REMOVED: '2',
  /** A member has brought them in. */
  ADDED: '3',
  /** The manager has brought them in. */
  ADDED_BY_MANAGER: '4',
  /** They came by the group's code. */
  SCANNED: '5',
  LEFT: '6',
  /** Says no more than `ADDED`. */
  ADDED_TOO: '7',
  /** Whoever reads it has invited the others. */
  OWN: '8',
  SEARCHED: '13',
  /** The manager has agreed to them; `data` names who has invited them. */
  APPROVED: '14',
} as const;

export type MemberOp = (typeof MEMBER_OP)[keyof typeof MEMBER_OP];

/** `joinMode` of somebody who has searched for the group's class. */
export const JOINED_BY_SEARCH = '2';

/** What happened to a group's members. */
export interface MemberNotice extends ReceivedBase {
  msgType: 'notify-groupmember';
  content: {
    groupId: string;
    /** Out of `MEMBER_OP`. */
    op: string;
    /** The group's kind, its `grpTags`. */
    type: string;
    joinMode: string;
    operatorId: string;
    operatorName: string;
    userList: { nickId: string; nickName: string; data: string }[];
  };
}

/** What a notice about a group itself tells: `op`. Of what has changed, `groupName` or `invite` is given. */
export const GROUP_OP = { DISMISSED: 1, CHANGED: 2, NEW_MANAGER: 3 } as const;
export type GroupOp = (typeof GROUP_OP)[keyof typeof GROUP_OP];

/** What happened to a group itself. */
export interface GroupNotice extends ReceivedBase {
  msgType: 'notify-groupinfo';
  /** Out of `GROUP_OP`. */
  op: number;
  groupId: string;
  groupName?: string;
  /** "1": invitations need the manager's approval. */
  invite?: string;
  managerId?: string;
  managerName?: string;
  operatorId: string;
  operatorName: string;
  imageUrl: string;
}

export type AnyGroupNotice = MemberNotice | GroupNotice;

export const isGroupNotice = (message: ReceivedMessage): message is AnyGroupNotice =>
  message.msgType === 'notify-groupmember' || message.msgType === 'notify-groupinfo';

/** Arrives on the push channel only. */
export interface PushMessage extends ReceivedBase {
  msgType: 'push';
  /** 10: `content` is Base64 of a JSON record with the notice's `uri`. */
  contentType: number;
  content: string;
}

export type ReceivedMessage =
  | ReceivedText
  | ReceivedCustom
  | ReceivedEcho
  | ReceivedCipher
  | ReceivedMedia
  | ReceivedCard
  | MemberNotice
  | GroupNotice
  | PushMessage;

/** A conversation with news: the messages above `readSeq` up to `seq` are missing here. */
export interface ConversationState {
  /** The peer's or the group's id. */
  id: string;
  readSeq: number;
  seq: number;
}

export interface ConversationRequest {
  covId: string;
  seq: number;
  localSeq: number;
  order?: string;
}

export interface EncryptedFile {
  cryptoVersion: string;
  data: Uint8Array<ArrayBuffer>;
  filekey: string;
  iv: string;
}
