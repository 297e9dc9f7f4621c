import { ACCOUNT } from '@/framework/common/account';
import { injector } from '@/framework/renderer';
import { i18n } from '@/langs';
import { LIVE_ROLE, type LiveParticipant } from '@/platform/media/renderer/liveCast';
import { onClassroomEvent } from '../../server/eventBus';
import { useClassroomStore, type StageTile } from '../../server/store';
import type { StagePerson } from '../window/StageTile.vue';

/** Keeps who is on the stage beside the tutor, in the order of coming, for as long as the page that calls this is there. */
export function followStage(): void {
  const store = useClassroomStore();

  onClassroomEvent('onReportLinkMicStatusNotify', ({ result }) => {
    if (!result) return;
    const { linkMicParticipantId: id, nickname, mediaUid, micState, cameraState } = result;
    const isUp = result.linkMicResult === 1;
    if (isUp) store.livePortOn.set(id, { streamId: mediaUid, studentNickName: nickname, micState, cameraState });
    else store.livePortOn.delete(id);
    store.updateAskStatus({ uid: id, askStatus: isUp ? 'connected' : 'disconnect' });
    if (id === injector.get(ACCOUNT)!.getAccountInfo().userInfo.userId) store.linkMicStatus = isUp;
  });
  onClassroomEvent('onReportParticipantStatusNotify', ({ result }) => {
    if (!result) return;
    const { participantId, micState, cameraState } = result.participant;
    const tile = store.livePortOn.get(participantId);
    if (tile) Object.assign(tile, { micState, cameraState });
  });
}

/** Shows those who were there before this window. */
export function showStage(people: readonly LiveParticipant[]): void {
  const { livePortOn } = useClassroomStore();
  for (const { participantId, businessRole, mediaUid, micState, cameraState, extensions } of people) {
    if (businessRole !== LIVE_ROLE.RTC_AUDIENCE) continue;
    livePortOn.set(participantId, { streamId: mediaUid, studentNickName: extensions._nickname_media_service_, micState, cameraState });
  }
}

/** As the stage's pictures show them. */
export const studentsOn = (stage: ReadonlyMap<string, StageTile>): (StagePerson & { mediaUid: number })[] =>
  [...stage].map(([userId, { studentNickName, streamId, micState, cameraState }]) => ({
    userId,
    name: studentNickName || i18n.t('KVT_Liveportal_No_NickName'),
    mediaUid: streamId,
    isMicOn: micState === 1,
    isCameraOn: cameraState === 1,
  }));
