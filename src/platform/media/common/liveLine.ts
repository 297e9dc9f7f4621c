import type {
  BusinessStates,
  CdnLiveInfo,
  LiveJoinResult,
  LiveMessages,
  LiveNotices,
  LiveParticipant,
  LiveRole,
  LiveUserPage,
  OtherDevice,
} from './lives';
import type { Flag } from './meetings';
import type { IceServer, RoomAnswer } from './roomLine';
import type { StageLineNotice, StageRequests, TutorStageRequests } from './stage';

/** Named like the event, with what its `result` holds. */
export type LiveNotice = {
  [Name in keyof (LiveNotices & LiveMessages)]: [name: Name, result: (LiveNotices & LiveMessages)[Name]];
}[keyof (LiveNotices & LiveMessages)];
/** What the server says on the line: beside those, what the module keeps for itself. */
export type LiveLineNotice = LiveNotice | StageLineNotice;

/** `notices` holds what the request has caused for the caller too, in place of notices of their own. */
export interface LiveOutcome<Result = never> extends RoomAnswer {
  msg?: string;
  result?: Result;
  notices?: LiveLineNotice[];
}

export interface LiveJoinRequest extends OtherDevice {
  accessToken: string;
  liveRoomId: string;
  businessRole: LiveRole;
  deviceId: string;
  /** The client's version. */
  version: string;
  mic: Flag;
  camera: Flag;
  /** With the first joining: pushes out the same person's other device. */
  forceJoin?: boolean;
  /** Of the place to come back to, after a lost connection. Its `notices` tell what was missed. */
  mediaUid?: number;
  heard?: number;
}

/** To everybody in the chat room. Under an id that was sent before it counts as the same message. */
interface SentMessage {
  id: string;
  targetId: string;
  content: string;
}

type Nothing = Record<string, never>;

/** The tutor's alone; all others get 403. */
export interface TutorRequests extends TutorStageRequests {
  pauseLiveCast: [request: Nothing, answer: LiveOutcome];
  resumeLiveCast: [request: Nothing, answer: LiveOutcome];
  stopLiveCast: [request: { endsRoom: boolean }, answer: LiveOutcome];
  /** The tutor's screen is shown, or no longer. */
  share: [request: { shareState: Flag }, answer: LiveOutcome];
  businessStatesChanged: [request: BusinessStates, answer: LiveOutcome];
  /** Before a stream begins, and to end it, from whichever device it comes. */
  updateCdnLive: [request: { streamId: number; stopStream: boolean }, answer: LiveOutcome];
  startCdnLiveCast: [request: { streamIds: number[] }, answer: LiveOutcome];
  stopCdnLiveCast: [request: { streamIds: number[] }, answer: LiveOutcome];
}

/** What is asked on the line, for the most part under the calls' own names. What is named here is for everybody. `join` comes first. */
export interface LiveRequests extends StageRequests, TutorRequests {
  join: [request: LiveJoinRequest, answer: LiveOutcome<LiveJoinResult & { mediaUid: number; iceServers: IceServer[] }>];
  /** The place is given up. */
  leaveLiveRoom: [request: Nothing, answer: LiveOutcome];
  queryLive: [
    request: { liveId: string },
    answer: LiveOutcome<{ businessStates: BusinessStates; desktopShare?: { desktopShares: { mediaUid: number }[] } }>,
  ];
  queryCDNLive: [request: Nothing, answer: LiveOutcome<{ cdnLive: { cdnLiveInfos: CdnLiveInfo[] } }>];
  /** `cursor`: that of the page before, empty for the first one. */
  getUserList: [request: { pageSize: number; cursor: string; liveRoomId: string }, answer: LiveOutcome<LiveUserPage>];
  getLiveUserList: [
    request: { pageSize: number; liveId: string },
    answer: LiveOutcome<{ participants: LiveParticipant[] }>,
  ];
  sendImMsg: [request: SentMessage, answer: LiveOutcome];
  sendImCustomMsg: [request: SentMessage, answer: LiveOutcome];
  /** From the tutor to anybody, from students to their tutor. The same `msgId` arrives once. */
  sendAppDataReq: [
    request: { msgId: string; targetParticipants: Pick<LiveParticipant, 'participantId'>[]; data: string },
    answer: LiveOutcome,
  ];
  /** The devices of the one who asks. */
  media: [request: { mic: Flag; camera: Flag }, answer: LiveOutcome];
  /** Says that the client is there. */
  here: [request: Nothing, answer: LiveOutcome];
}

/** Milliseconds after which the others hear that somebody's line is lost; whoever is back before has never been away. */
export const ABSENCE_TOLD = 5_000;
/** Milliseconds for which the place of a lost connection is kept: as long as a tutor's window hopes. */
export const LIVE_PLACE_KEPT = 150_000;
