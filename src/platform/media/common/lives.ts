/** What the media client module and the live server say to each other about live lessons, and hand to the pages. */

import type { Flag } from './meetings';
import type { StageNotices } from './stage';

/** What somebody is in a live room: the tutor, somebody on the stage, somebody who watches. */
export const LIVE_ROLE = { ANCHOR: 2, RTC_AUDIENCE: 4, CDN_AUDIENCE: 5 } as const;
export type LiveRole = (typeof LIVE_ROLE)[keyof typeof LIVE_ROLE];

/** Why a lesson ends for somebody who has not chosen so. */
export const END_REASON = {
  TUTOR_SUSPENDED: 'permissionRevoke',
  REPORTED: 'userComplain',
  CLASS_LEFT: 'classLeft',
  CLASS_REMOVED: 'classRemoved',
  CLASS_DISBANDED: 'classDisbanded',
} as const;

export const LIVE_STATE = { ON_AIR: 1, ENDED: 2, PAUSED: 3 } as const;
export type LiveState = (typeof LIVE_STATE)[keyof typeof LIVE_STATE];

export interface LiveParticipant {
  /** The user id. */
  participantId: string;
  deviceId: string;
  /** Names the camera and the microphone; no other stream of the room has it. */
  mediaUid: number;
  micState: Flag;
  cameraState: Flag;
  businessRole: LiveRole;
  mediaRole: number;
  extensions: { _nickname_media_service_: string; _imageUrl_media_service_: string };
}

/** What the tutor's window has last said about the lesson; empty before. The room keeps it for whoever comes later. */
export interface BusinessStates {
  /** From what kind of device the tutor teaches. */
  logindevice?: string;
  /** JSON: whether there is a discussion. */
  enableim?: string;
  /** JSON: whether students may write. */
  mutemessage?: string;
  /** UTC; null leaves the one that the room has. */
  room_start_time?: string | null;
  /** 0: all students are muted. */
  muteAllStatus?: Flag;
}

/** The streams from the tutor to all who watch. */
export const LIVE_STREAM = { SCREEN: 1000, CAMERA: 1001, RECORD: 1003 } as const;

export interface CdnLiveInfo {
  streamId: number;
  /** While it is on air. Players take the address as it is. */
  cdnLivePlay?: { playUrls: { playFormat: 'FLV'; url: string }[] };
  /** For the tutor alone. */
  cdnLivePush?: { pushUrl: string; rtcMedia: { mediaUid: number } };
}

export interface LiveJoinResult {
  businessStates: BusinessStates;
  cdnLive: { cdnLiveInfos: CdnLiveInfo[] };
  chatRoom: { chatRoomId: string };
  /** None before the tutor has begun. */
  live?: { liveId: string; state: LiveState };
  /** For the tutor alone: the own streams' name. */
  rtc?: { mediaUid: number };
}

/** Who is in the room, the tutor too, in the order of joining. */
export interface LiveUserPage {
  participants: LiveParticipant[];
  /** Where the next page begins; none on the last one. */
  cursor?: string;
}

/** What happens in a live room, by the names under which pages hear of it. */
export interface LiveNotices extends StageNotices {
  onJoinLiveRoomNotify: LiveParticipant;
  /** Left, or the connection is lost: then the place is kept for a while, and whoever is back hears what was said meanwhile. */
  onExitLiveRoomNotify: { participant: LiveParticipant; isKept?: boolean };
  /** The tutor is there, for the first time or again. */
  onJoinLiveNotify: { businessRole: LiveRole; liveId: string; liveRoomId: string };
  /** The tutor is gone, or anybody was pushed out by another device of their own: then `state` is 5. */
  onExitLiveNotify: {
    businessRole: LiveRole;
    participant: LiveParticipant;
    mediaUid: number;
    linkMicParticipantId: string;
    state?: 5;
  };
  /** The same person has joined from another device, and this one is out. */
  onKickOffNotify: { kickOffCode: 5; fromUserDevice: { participantId: string; deviceType: string } };
  /** `pause` is 0 with a pause and 1 when it goes on. The tutor hears it too. */
  onPauseLiveNotify: { pause: Flag; state: LiveState };
  /** Comes once, also to those who were away. Who has ended the lesson hears it only where the answer was lost. */
  onEndLiveNotify: { endMessage?: string };
  onBusinessStatesChangedNotify: { businessStates: BusinessStates };
  /** The tutor shares a screen, under this name, or no longer. */
  onReportDeskShareStateNotify: { shareState: Flag; shareMediaUid: number };
  /** The tutor hears both too. */
  onStartCdnLiveNotify: { streamIds: number[] };
  onStopCdnLiveNotify: { streamIds: number[] };
  /** Of microphone and camera; everybody hears it, the participant too. */
  onReportParticipantStatusNotify: { participant: LiveParticipant };
  /** Data for this participant. Without `sendFrom` the room itself has sent it. `late`: seconds for which it has waited for them. */
  onAppDataNotify: { data: string; sendFrom?: { participantId: string }; late?: number };
}

/** What people send each other. Nobody hears their own. `sender`: "chat room/user id". */
export interface LiveMessages {
  onImTextMessage: { msgId: string; sender: string; body: string };
  onImCustomMessage: { msgId: string; sender: string; content: string };
}

/** Result codes of the live server; any other refuses. */
export const LIVE_CODE = {
  OK: 0,
  /** The same person is in from another device, which can't be pushed out. */
  OTHER_DEVICE: 2001,
  /** The same person is in from another device, which `forceJoin` pushes out. `msg` is a JSON `OtherDevice`. */
  OTHER_DEVICE_YIELDS: 2066,
  TOO_MANY_DEVICES: 2072,
  /** There is no such room for this person, or it is over. */
  NO_ROOM: 2002,
  /** This is for the tutor alone. */
  FORBIDDEN: 403,
  CLIENT_TOO_OLD: 5000,
  /** `msg` is a JSON `StageLimit`. */
  STAGE_FULL: 3002,
} as const;

/** The device from which somebody is in already. */
export interface OtherDevice {
  /** As that device has called it; see `LiveCastInitInfo`. */
  deviceType: string;
  terminalType: string;
}
