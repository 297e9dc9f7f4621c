/** What is said about the stage of a live lesson, where students are seen and heard beside their tutor. */

import type { LiveOutcome } from './liveLine';
import type { LiveParticipant } from './lives';
import type { Flag } from './meetings';

type Nothing = Record<string, never>;

/** What happens on the stage and on the way to it. */
export interface StageNotices {
  /** A student has come (1) or gone (0). Everybody hears it, the student too. */
  onReportLinkMicStatusNotify: {
    linkMicParticipantId: string;
    nickname: string;
    mediaUid: number;
    micState: Flag;
    cameraState: Flag;
    linkMicResult: Flag;
  };

  /** The tutor hears of hands that go up and down, and of answers to invitations. */
  onApplyLinkMicNotify: { applyParticipant: LiveParticipant };
  onCancelApplyLinkMicNotify: { applyParticipant: LiveParticipant };
  onInviteLinkMicResultNotify: Nothing;

  /** The student hears what becomes of the own hand, that the tutor invites, and that it is time to go. */
  onApplyLinkMicResultNotify: { applyLinkMicResult: boolean };
  onInviteLinkMicNotify: { inviterParticipant: LiveParticipant };
  onAbortLinkMicNotify: Nothing;

  /** Microphones are to go off (0) or on: those of all others, or the one of whoever hears it. */
  onControlLiveMicNotify: { enableMic: Flag };
  onControlParticipantMicNotify: { enableMic: Flag };
}

/** The tutor's alone; all others get 403. */
export interface TutorStageRequests {
  applyLinkMicAnswer: [request: { applyParticipantId: string; applyLinkMicResult: boolean }, answer: LiveOutcome];
  inviteLinkMic: [request: { inviteeParticipantId: string; expiredTime: number }, answer: LiveOutcome];
  abortLinkMic: [request: { linkMicParticipantIds: string[] }, answer: LiveOutcome];
  muteAll: [request: { enableMic: Flag; allowUnmute: Flag }, answer: LiveOutcome];
  muteRemote: [request: { targetParticipantId: string; enableMic: Flag }, answer: LiveOutcome];
}

/** Under the names of the calls that ask them. Hands and invitations last as long as the lesson, `expiredTime` seconds at most. */
export interface StageRequests extends TutorStageRequests {
  applyLinkMic: [request: { liveId: string; expiredTime: number }, answer: LiveOutcome];
  cancelApplyLinkMic: [request: Nothing, answer: LiveOutcome];
  inviteLinkMicAnswer: [request: { inviterParticipantId: string; inviteLinkMicResult: boolean }, answer: LiveOutcome];
  startLinkMic: [request: { enableCamera: boolean; enableMic: boolean; liveId: string }, answer: LiveOutcome];
  stopLinkMic: [request: Nothing, answer: LiveOutcome];

  /** For the page of somebody else on the stage. */
  signal: [request: { to: number; signal: string }, answer: LiveOutcome];
}

/** What the module keeps for itself: who is on the stage now, for all there and whoever has just left it; and what their pages say. */
export type StageLineNotice = ['stage', { uids: number[] }] | ['signal', { from: number; signal: string }];

/** How many students may be on the stage at once. */
export interface StageLimit {
  maxLinkMicLimit: number;
}

/** Names the screen that somebody shares, as `mediaUid` does the camera. */
export const shareUidOf = (mediaUid: number) => mediaUid + 1_000_000_000;
