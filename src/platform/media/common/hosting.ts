import type { Outcome } from './meetingLine';
import type { Flag } from './meetings';

/** What the host of a meeting asks of the server, and what comes of it. */

/** Names one person's device in a meeting. */
export interface Participant {
  userId: string;
  deviceId: string;
}

export type Medium = 'mic' | 'camera';

/** What the host has last said to all of their microphones, or cameras. */
export interface SaidToAll {
  enable: Flag;
  /** Everybody may switch it on again without being asked. */
  allowed: Flag;
  /** How often something was said. */
  count: number;
}

/** How the host keeps the meeting. It holds for those who come later, too. */
export interface MeetingRules extends Record<Medium, SaidToAll> {
  /** 1: nobody else gets in. */
  lock: Flag;
  /** 0: only the host may share. */
  allShare: Flag;
  /** `mediaUid` of the one whom everybody is to see large. Of nobody who is there: there is none. */
  broadcast: string;
}

/** Notices for one person. They reach the page as they are. */
export interface PersonalEvents {
  /** The host wants the microphone to be on, or off. */
  onMuteUser: [notice: { enableMic: Flag }];
  onOpenUserCamera: [notice: { enableCamera: Flag }];
  /** The host has lowered the hand of these devices. */
  onUserPutDown: [notice: { users: Participant[] }];
  /** The host would like this device to share its screen. */
  onInviteShare: [device: Participant];
  /** Text of `notifyAppData`. The device is the one that has sent it, whatever the text says. */
  onNotifyAppData: [notice: Participant & { data: string }];
}

export type PersonalNotice = {
  [Name in keyof PersonalEvents]: [name: Name, ...args: PersonalEvents[Name]];
}[keyof PersonalEvents];

/** The host's alone; all others get 403. 2004: there is no such device in the meeting. */
export interface HostRequests {
  /** Without a device: everybody. */
  switchMedium: [request: Partial<Participant> & { medium: Medium; enable: Flag; allowed?: Flag }, answer: Outcome];
  /** 2009: as many as the server allows have the right already. */
  setUserMediaState: [request: Participant & { mediaState: Flag }, answer: Outcome];
  transferChairman: [request: Participant, answer: Outcome];
  /** Without a device: all devices of that person but the host's own one. */
  kickOutUser: [request: Partial<Participant>, answer: Outcome];
  lockConference: [request: { lock: Flag }, answer: Outcome];
  enableAllShare: [request: { allShare: Flag }, answer: Outcome];
  lockScreen: [request: Participant & { lock: Flag }, answer: Outcome];
  extendConference: [request: { minutes: number }, answer: Outcome];
  inviteUserShare: [request: Participant, answer: Outcome];
  stopUserShare: [request: Participant, answer: Outcome];
  putDownUserHand: [request: Participant, answer: Outcome];
  /** 2008: the meeting is locked. */
  invite: [request: { userIds: string[] }, answer: Outcome];
  /** Lets waiting people in, or refuses them for good. 2008: nobody gets in while the meeting is locked. */
  admit: [request: { userIds: string[]; isAdmitted: boolean }, answer: Outcome];
}
