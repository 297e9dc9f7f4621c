import type { Flag } from '@/platform/media/common/meetings';
import type { LiveWay } from './livecastRTCUtils';

/** What happens on the stage and on the way to it, for the whole window. */
export const STAGE_NOTICES = {
  onReportLinkMicStatusNotify: 'ON_REPORT_LINK_MIC_STATUS_NOTIFY',
  onApplyLinkMicNotify: 'ON_APPLY_LINK_MIC_NOTIFY',
  onCancelApplyLinkMicNotify: 'ON_CANCEL_APPLY_LINK_MIC_NOTIFY',
  onApplyLinkMicResultNotify: 'ON_APPLY_LINK_MIC_RESULT_NOTIFY',
  onInviteLinkMicNotify: 'ON_INVITE_LINK_MIC_NOTIFY',
  onAbortLinkMicNotify: 'ON_ABORT_LINK_MIC_NOTIFY',
  onControlLiveMicNotify: 'ON_CONTROL_LIVE_MICS_NOTIFY',
  onControlParticipantMicNotify: 'ON_CONTROL_PARTICIPANT_MIC_NOTIFY',
} as const;

/** How students come onto the stage and leave it, and who is heard there. */
export function stageCalls({ ask, current }: LiveWay) {
  return {
    applyLinkMic: (request: { liveId: string; expiredTime: number }) =>
      ask('applyLinkMic', 'APPLY_LINK_MIC', (cast, done) => cast.applyLinkMic(request, done)),
    cancelApplyLinkMic: () => ask('cancelApplyLinkMic', 'CANCEL_APPLY_LINK_MIC', (cast, done) => cast.cancelApplyLinkMic({}, done)),
    applyLinkMicAnswer: (request: { applyParticipantId: string; applyLinkMicResult: boolean }) =>
      ask('applyLinkMicAnswer', 'APPLY_LINK_MIC_ANSWER', (cast, done) => cast.applyLinkMicAnswer(request, done)),
    inviteLinkMic: (request: { inviteeParticipantId: string; expiredTime: number }) =>
      ask('inviteLinkMic', 'INVITE_LINK_MIC', (cast, done) => cast.inviteLinkMic(request, done)),
    inviteLinkMicAnswer: (request: { inviterParticipantId: string; inviteLinkMicResult: boolean }) =>
      ask('inviteLinkMicAnswer', 'INVITE_LINK_MIC_ANSWER', (cast, done) => cast.inviteLinkMicAnswer(request, done)),
    startLinkMic: (request: { enableCamera: boolean; enableMic: boolean; liveId: string }) =>
      ask('startLinkMic', 'START_LINK_MIC', (cast, done) => cast.startLinkMic(request, done)),
    stopLinkMic: () => ask('stopLinkMic', 'STOP_LINK_MIC', (cast, done) => cast.stopLinkMic(done)),
    abortLinkMic: (request: { linkMicParticipantIds: string[] }) =>
      ask('abortLinkMic', 'ABORT_LINK_MIC', (cast, done) => cast.abortLinkMic(request, done)),
    muteAll: (enableMic: Flag, allowUnmute: Flag) =>
      ask('muteAll', 'MUTE_ALL', (cast, done) => cast.muteAll({ enableMic, allowUnmute }, done)),
    muteRemote: (targetParticipantId: string, enableMic: Flag) =>
      ask('muteRemote', 'MUTE_REMOTE', (cast, done) => cast.muteRemote({ targetParticipantId, enableMic }, done)),

    /** The camera of somebody on the stage; without a `mediaUid` the own one. */
    playVideo(place: HTMLElement, mediaUid?: number): void {
      if (mediaUid === undefined) current().bindLocalRenderView(place, 0);
      else current().bindRemoteRenderView(mediaUid, place, 0, false);
    },
    /** The whole screen that somebody on the stage shares. */
    playScreen(place: HTMLElement, mediaUid: number): void {
      current().bindRemoteRenderView(mediaUid, place, 1, true);
      current().enableRemoteVideoStream(mediaUid, 1, true);
    },
  };
}
