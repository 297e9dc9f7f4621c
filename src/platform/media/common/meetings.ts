/** What the meeting client module and the meeting server say to each other about meetings, and hand to the pages. */

export type Flag = 0 | 1;

/** In milliseconds since 1970; years have four digits. No meeting goes on longer. */
export const LAST_DAY = Date.UTC(9999, 11, 31);

export const CONF_CREATE_TYPE = { INSTANT_CONF: 'instant', SCHEDULE_CONF: 'schedule' } as const;

/** `joinType` of the settings: whoever has the id and the code may join, or only who is invited. */
export const JOIN_TYPE = { OPEN: '1', PRIVATE: '2' } as const;

export interface ConfParticipant {
  userId: string;
  /** None for people of another site than the meeting's. */
  nickname: string | null;
  siteId: string;
  /** The picture's address and the name to show. Empty for people of another site. */
  extensions: { head_imd?: string; username?: string };
}

export interface ConferenceSettings {
  waitingRoomState: Flag;
  topic: string;
  /** "GMT+08:00" */
  timeZone: string;
  joinType: (typeof JOIN_TYPE)[keyof typeof JOIN_TYPE];
  type: (typeof CONF_CREATE_TYPE)[keyof typeof CONF_CREATE_TYPE];
  /** 0 video, 1 sound alone. */
  mediaType: Flag;
  micState: Flag;
  cameraState: Flag;
  joinBeforeChairman: Flag;
}

export interface ConferenceInfo {
  /** At most 18 digits. */
  conferenceId: string;
  siteId: number;
  /** Milliseconds since 1970. */
  startTime: number;
  endTime: number;
  /** 0 nobody is in it, 1 running. */
  conferenceState: Flag;
  chairmanId: string;
  chairmanNickname: string;
  participants: ConfParticipant[];
  /** With the codes, of at most 9 digits; the host's own one is only in the host's copy. */
  conferenceSettings: ConferenceSettings & { participantCode: string; chairmanCode?: string };
}

export interface ConfCreateRequest {
  userId: string;
  /** The same again makes no second meeting: it gets the first one's answer. */
  requestId?: string;
  ownerNickname: string;
  /** That of the server's clock for a meeting that begins at once, whatever stands here. */
  startTime: number;
  /** Minutes. */
  duration: number;
  chairmanId: string;
  chairmanNickname: string;
  participants: ConfParticipant[];
  conferenceSettings: ConferenceSettings;
}

export interface ConfUpdateRequest extends ConfCreateRequest {
  conferenceId: string;
}

/** Asks for names and pictures of people in a meeting who are of another site. */
export interface ConfUserQuery {
  userId: string;
  /** The site of those who ask. */
  siteId: string;
  targetUserSiteId: string;
  /** At most 100. */
  queryUserIds: string[];
  conferenceId: string;
  /** The meeting's participant code. */
  code: string;
}

export interface ConfListRequest {
  userId: string;
  pageSize: number;
  /** Milliseconds since 1970: meetings that ended before are left out. */
  endTimeFrom: number;
  /** Only the user's own ones. */
  onlyCreated: boolean;
  conferenceStates: Flag[];
  /** Of the page before; none for the first. */
  cursor?: string;
}

export interface ConfRelation {
  conferenceId: string;
  /** The meeting is to be listed for this user. */
  show: boolean;
}

interface VideoSettings {
  beautyOptions: { contrastLevel: number; lightening: number; redness: number; smoothness: number };
  bitrate: number;
  enableDualStreamMode: boolean;
  encrypt: boolean;
  frameRate: number;
  height: number;
  width: number;
}

/** Pictures to put behind people, and who may. */
export interface BackgroundSettings {
  /** "all", or parts of the names of processors. */
  cpuLimit?: string[];
  /** Ends of user ids. */
  userIdLimit?: string[];
  /** Together the address of the list. */
  resUrl: string;
  metaFile: string;
}

/** A server may send more than this. */
export interface ConfProfile {
  /** Minutes before its start from which a meeting may be joined. */
  aheadJoinTime: number;
  confModuleForceUpgrade: boolean;
  confModuleUpgrade: boolean;
  orvaneForceUpgrade: boolean;
  orvaneUpgrade: boolean;
  message: string;
  serverConfModuleVer: string;
  serverOrvaneVer: string;
  confModuleVer: string;
  extension: {
    conferenceVideo: VideoSettings & { backGround?: BackgroundSettings };
    conferenceAudio: { profile: number; scenario: number };
    conferenceShare: VideoSettings;
    pageMaxSize: number;
  };
}

/** The requests that belong to no joined meeting, with what `result` of their answer holds. */
export interface MeetingRequests {
  getConferenceConfig: [request: { userId: string; confModuleVer: string; orvaneVer: string }, result: ConfProfile];
  /** 2042: the topic is refused. 2005: it would be over already. */
  createConference: [request: ConfCreateRequest, result: { conferenceInfo: ConferenceInfo }];
  /**
   * The host's alone; so is `removeConference`. All others get 403. 2003: people are in the meeting that is to be moved or
   * called off.
   */
  updateConference: [request: ConfUpdateRequest, result: { conferenceInfo: ConferenceInfo }];
  removeConference: [request: { userId: string; conferenceId: string; siteId: string }, result: Record<string, never>];
  queryLocalUserInfo: [request: ConfUserQuery, result: { participants: Pick<ConfParticipant, 'userId' | 'extensions'>[] }];
  /**
   * In the order of their start, the user's own ones and those the user is invited to. `cursor` while there are more; `total`:
   * how many there are on all pages.
   */
  getConferenceList: [request: ConfListRequest, result: { conferenceList: ConferenceInfo[]; cursor?: string; total: number }];
  checkRelations: [request: { userId: string; conferenceIds: string[] }, result: { result: ConfRelation[] }];
  /** 2001: there is none, or it is not for this user; 2043: its code is needed. */
  queryConferenceInfo: [
    request: { userId: string; conferenceId: string },
    result: { conferenceInfo: ConferenceInfo },
  ];
  /** 2006: the code is wrong. */
  queryConferenceInfoByCode: [
    request: { userId: string; conferenceId: string; accessCode: string },
    result: { conferenceInfo: ConferenceInfo },
  ];
}

/** Asked again and again by somebody who may not enter yet. Whoever stops asking has gone. */
export interface EntranceRequests extends MeetingRequests {
  waitForEntrance: [
    request: { conferenceId: string; deviceId: string; code: string },
    result: {
      /** What joining would be answered now. */
      outcome: number;
      /** The host, if one is in the meeting. */
      chairmanId: string;
      chairmanDeviceId: string;
    },
  ];
}

/** One person's device in a meeting. */
export interface UserMediaInfo {
  userId: string;
  deviceId: string;
  /** `userId`, "#" and `deviceId`. */
  userCombinedId: string;
  /** Names the camera and the microphone: a decimal text that no other stream of the meeting has. */
  mediaUid: string;
  /** Names the shared screen, in the same way. */
  shareMediaUid: string;
  nickname: string;
  /** 1: the name was changed in this meeting. */
  nicknameChanged: Flag;
  headImg: string;
  /** 1: the host. */
  role: Flag;
  mic: Flag;
  camera: Flag;
  shareState: Flag;
  /** 1: may be seen and heard. */
  mediaState: Flag;
  raiseHands: Flag;
  terminalType: number;
}

/** Somebody before a meeting, whom its host has to let in. */
export type WaitingUser = Pick<UserMediaInfo, 'userId' | 'deviceId' | 'userCombinedId' | 'nickname' | 'headImg'>;

/** Result codes of the meeting server. */
export const MEETING_CODE = {
  OK: 0,
  /** There is no such meeting, or it is not for this user. */
  UNKNOWN: 2001,
  FORBIDDEN: 403,
  /** People are in it. */
  NOT_ENDED: 2003,
  /** The place that a lost connection left was given up. */
  PLACE_LOST: 2004,
  ENDED: 2005,
  WRONG_CODE: 2006,
  /** The host isn't there: before the meeting's start it is too early. */
  NO_HOST: 2007,
  TOO_EARLY: 2060,
  LOCKED: 2008,
  FULL: 2009,
  /** Only the host may share a screen. */
  SHARING_FORBIDDEN: 2014,
  /** Somebody else has begun to share at the same moment. */
  SHARING_TAKEN: 2027,
  /** The host has to let this guest in. */
  WAITING_ROOM: 2032,
  /** The host has refused to let this guest in. */
  DENIED: 2033,
  REFUSED_WORDS: 2042,
  CODE_NEEDED: 2043,
  CLIENT_TOO_OLD: 5000,
} as const;
export type MeetingCode = (typeof MEETING_CODE)[keyof typeof MEETING_CODE];
