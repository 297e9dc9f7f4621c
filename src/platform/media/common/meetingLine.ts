import type { Drawing, DrawingNotice, DrawingRequests } from './drawing';
import type { HostRequests, MeetingRules, Participant, PersonalNotice } from './hosting';
import type { ConferenceInfo, Flag, UserMediaInfo, WaitingUser } from './meetings';
import type { IceServer } from './roomLine';

export interface JoinRequest {
  accessToken: string;
  conferenceId: string;
  deviceId: string;
  terminalType: number;
  /** The client's version. */
  version: string;
  mic: Flag;
  camera: Flag;
  /** With the first joining. */
  code?: string;
  /** Of the place to come back to, after a lost connection. 2033: the host has removed it meanwhile. */
  mediaUid?: string;
  /** The number of the last notice that has come. */
  heard?: number;
}

export interface Joined {
  /** The joining device's own record is among `users`. */
  mediaUid: string;
  iceServers: IceServer[];
  /** Everybody, in the order of joining. */
  users: UserMediaInfo[];
  /** For the host. */
  waiting?: WaitingUser[];
  rules: MeetingRules;
  drawing?: Drawing;
  mediaProvider: Flag;
  conferenceInfo: ConferenceInfo;
}

/** `notices` holds what the request has caused for the caller too, in place of notices of their own. */
export interface Outcome {
  code: number;
  notices?: LineNotice[];
}

/** What is asked on the line. `join` comes first. */
export interface LineRequests extends HostRequests, DrawingRequests {
  join: [request: JoinRequest, answer: Outcome & { result?: Joined }];
  /** The place is given up. */
  leave: [request: { endsForAll: boolean }, answer: Outcome];
  media: [request: { mic?: Flag; camera?: Flag }, answer: Outcome];
  /** `instead`: the `mediaUid` of the one whose sharing this ends. 2027: somebody else shares, of whom this device hasn't heard yet. */
  share: [request: { shareState: Flag; instead?: string }, answer: Outcome];
  rename: [request: { nickname: string }, answer: Outcome];
  /** Only while there is no host. 2006: the code is wrong. */
  applyChairman: [request: { code: string }, answer: Outcome];
  raiseHand: [request: { raiseHands: Flag }, answer: Outcome];
  notifyAppData: [request: { targets: Participant[]; data: string }, answer: Outcome];
  /** For another page of the meeting, unread. Lost when that one has no connection. */
  signal: [request: { to: string; signal: string }, answer: Outcome];
  /** Says that the client is there. */
  here: [request: Record<string, never>, answer: Outcome];
}

/** Those who left go before those who are new or changed. */
export interface PeopleNotice {
  left?: string[];
  users?: UserMediaInfo[];
  /** Who left was removed by the host. */
  areRemoved?: true;
  /** The host has chosen the new one. */
  isTransfer?: true;
}

export type LineNotice =
  | PeopleNotice
  | { rules: MeetingRules }
  | { endTime: number }
  | { personal: PersonalNotice }
  | { drawing: DrawingNotice }
  /** For the host: all who are waiting now. */
  | { waiting: WaitingUser[] }
  | { from: string; signal: string }
  /** The meeting is over: one of the reasons of `onLeaveConf`. */
  | { ended: number };

/** Milliseconds for which the place of a lost connection is kept: as long as the client's tries take. */
export const PLACE_KEPT = 35_000;
