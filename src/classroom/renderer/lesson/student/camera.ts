import { onScopeDispose, reactive, watch } from 'vue';
import { scopedLogger } from '@/framework/renderer';
import { LIVE_ROLE, LIVE_STREAM } from '@/platform/media/renderer/liveCast';
import { openLivePlayer } from '@/platform/media/renderer/livePlayer';
import { onClassroomEvent } from '../../server/eventBus';
import { classroomReporter } from '../../server/reports';
import { useClassroomStore } from '../../server/store';
import { insist, whileNewest } from '../live/insist';
import type { LivecastRTCUtils } from '../live/livecastRTCUtils';
import { showStage } from '../live/stage';
import { keepUp } from './keepUp';
import { reportPlaying } from './playReports';
import { createStreamPlayer } from './streamPlayer';
import type { FindStreamUrl } from './streamUrl';

const { CAMERA } = LIVE_STREAM;
/** The tutor alone is as wide as one of these. */
const ALONE = [300, 640];
/** Those on the stage, the tutor among them. */
const MOST_PEOPLE = 100;

/** The tutor's camera and microphone, as a student sees and hears them. It ends with the page that calls this. */
export function createStuCamera(live: LivecastRTCUtils, findStreamUrl: FindStreamUrl) {
  const store = useClassroomStore();
  const video = Object.assign(document.createElement('video'), { autoplay: true, playsInline: true });
  const player = openLivePlayer(video, scopedLogger('stuCameraContainer', 'classroom'));
  onScopeDispose(() => player.close());
  reportPlaying(video, CAMERA);
  const state = reactive({
    /** The tutor sends a stream. */
    stuIsPlaying: false,
    /** The stream shows the tutor and the students on the stage beside each other. */
    isRow: false,
  });
  let streamUrl: string | undefined;

  const stream = createStreamPlayer({
    player,
    // One that can't be found may be about to come back.
    findUrl: async () => (streamUrl = (await findStreamUrl(CAMERA)) || streamUrl),
    failed: (error) => classroomReporter.reportPlayError(store.roomId ?? '', CAMERA, error),
  });

  video.addEventListener('loadeddata', stream.loaded);
  // Words are lost with each jump.
  keepUp(video, { latest: 10, pause: 5000 });

  function receivePlay(): void {
    state.stuIsPlaying = true;
    stream.play();
  }

  function stopCamerePlayer(): void {
    Object.assign(state, { stuIsPlaying: false, isRow: false });
    stream.stop();
  }

  async function lookForTutor(isWanted: () => boolean): Promise<void> {
    const request = { pageSize: MOST_PEOPLE, liveId: store.liveId ?? '' };
    const people = await insist(async () => (await live.getLiveUserList(request)).result?.participants, isWanted);
    if (!people) return;
    const tutor = people.find(({ businessRole }) => businessRole === LIVE_ROLE.ANCHOR);
    if (!tutor) {
      // The lesson has begun, and its tutor has gone since.
      store.teacherIsInLive = false;
      return;
    }
    store.creatorId = tutor.participantId;
    store.teacherInfo = tutor;
    showStage(people);
    // The stream of a tutor who has just come back may follow in a moment.
    const isOnAir = tutor.micState || tutor.cameraState || (await insist(() => findStreamUrl(CAMERA), isWanted));
    if (isOnAir && isWanted()) receivePlay();
  }

  // Whoever is on the stage sees and hears all others there without the stream.
  watch(
    () => store.teacherIsInLive && !store.endLiveStatus && !store.linkMicStatus,
    (isWatching, _before, onCleanup) => (isWatching ? lookForTutor(whileNewest(onCleanup)) : stopCamerePlayer()),
    { immediate: true },
  );
  onClassroomEvent('onReportParticipantStatusNotify', ({ result }) => {
    if (result?.participant.participantId === store.creatorId) store.teacherInfo = result.participant;
  });
  onScopeDispose(player.on('size', (width) => (state.isRow = !ALONE.includes(width))));
  // The way to begin anew stands in the tutor's place.
  watch(
    () => stream.isBroken,
    (isBroken) => isBroken && (state.isRow = false),
  );
  onClassroomEvent('onStartCdnLiveNotify', ({ result }) => {
    if (result?.streamIds.includes(CAMERA) && !store.linkMicStatus) receivePlay();
  });
  onClassroomEvent('onStopCdnLiveNotify', ({ result }) => {
    if (result?.streamIds.includes(CAMERA)) stopCamerePlayer();
  });
  const online = () => {
    if (stream.isBroken) receivePlay();
  };
  addEventListener('online', online);
  onScopeDispose(() => removeEventListener('online', online));

  return { video, state, stream, receivePlay };
}

export type StuCamera = ReturnType<typeof createStuCamera>;
