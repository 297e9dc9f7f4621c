import { onScopeDispose, reactive, watch } from 'vue';
import { LIVE_ROLE, LIVE_STREAM, type LiveParticipant } from '@/platform/media/renderer/liveCast';
import type { LivePlayer } from '@/platform/media/renderer/types';
import { JoinResultCode } from '../../../common/classroomEnums';
import { onClassroomEvent } from '../../server/eventBus';
import { classroomReporter } from '../../server/reports';
import { useClassroomStore } from '../../server/store';
import type { LivecastRTCUtils } from '../live/livecastRTCUtils';
import { closeClassroomWindow, offerRemedy, upgradeNeeded } from '../window/closing';
import { createStreamPlayer } from './streamPlayer';

const { CAMERA } = LIVE_STREAM;
/** Those on the stage, the tutor among them. */
const MOST_PEOPLE = 100;

/** The tutor's camera and microphone, as a student sees and hears them. It ends with the component that calls this. */
export function createStuCamera(live: LivecastRTCUtils, player: LivePlayer) {
  const store = useClassroomStore();
  const state = reactive({
    /** The tutor sends a stream. */
    stuIsPlaying: false,
    teacherMicStatus: 0,
    teacherCameraStatus: 0,
  });
  let streamUrl: string | undefined;
  let isUpgradeOffered = false;

  async function offerUpgrade(): Promise<void> {
    if (isUpgradeOffered) return;
    isUpgradeOffered = true;
    if (await offerRemedy(upgradeNeeded())) closeClassroomWindow();
  }

  /** The stream's address while it is on air. */
  async function queryUrl(): Promise<string | undefined> {
    const { code, result } = await live.queryCDNLive();
    if (code === JoinResultCode.UPGRADE_NEW_VERSION) void offerUpgrade();
    if (code !== 0 || !result) return undefined;
    store.cdnLivePlayInfos = result.cdnLive.cdnLiveInfos;
    const { cdnLivePlay } = store.cdnLivePlayInfos.find(({ streamId }) => streamId === CAMERA) ?? {};
    return cdnLivePlay?.playUrls.find(({ playFormat }) => playFormat === 'FLV')?.url;
  }

  const stream = createStreamPlayer({
    player,
    // One that can't be found may be about to come back.
    findUrl: async () => (streamUrl = (await queryUrl()) ?? streamUrl),
    frozen: () =>
      classroomReporter.reportPlayError(store.roomId ?? '', CAMERA, 'retry pull Stream after playing 3 times fail.'),
  });

  function receivePlay(): void {
    state.stuIsPlaying = true;
    stream.play();
  }

  function stopCamerePlayer(): void {
    state.stuIsPlaying = false;
    stream.stop();
  }

  function takeDevices({ micState, cameraState }: Pick<LiveParticipant, 'micState' | 'cameraState'>): void {
    Object.assign(state, { teacherMicStatus: micState, teacherCameraStatus: cameraState });
  }

  async function lookForTutor(): Promise<void> {
    const { result } = await live.getLiveUserList({ pageSize: MOST_PEOPLE, liveId: store.liveId ?? '' });
    const tutor = result?.participants.find(({ businessRole }) => businessRole === LIVE_ROLE.ANCHOR);
    // The lesson has begun, and its tutor has gone since.
    if (result && !tutor) store.teacherIsInLive = false;
    if (!tutor) return;
    store.creatorId = tutor.participantId;
    takeDevices(tutor);
    if (await queryUrl()) receivePlay();
  }

  watch(
    () => store.teacherIsInLive && !store.endLiveStatus,
    (isThere) => {
      if (isThere) return lookForTutor();
      stopCamerePlayer();
      takeDevices({ micState: 0, cameraState: 0 });
    },
    { immediate: true },
  );
  onClassroomEvent('onReportParticipantStatusNotify', ({ result }) => {
    if (result?.participant.participantId === store.creatorId) takeDevices(result.participant);
  });
  onClassroomEvent('onStartCdnLiveNotify', ({ result }) => {
    if (result?.streamIds.includes(CAMERA)) receivePlay();
  });
  onClassroomEvent('onStopCdnLiveNotify', ({ result }) => {
    if (result?.streamIds.includes(CAMERA)) stopCamerePlayer();
  });
  const online = () => {
    if (stream.isBroken) receivePlay();
  };
  addEventListener('online', online);
  onScopeDispose(() => removeEventListener('online', online));

  return { state, stream, receivePlay };
}
