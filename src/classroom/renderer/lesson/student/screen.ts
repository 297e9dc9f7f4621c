import { onScopeDispose, reactive, watch } from 'vue';
import { scopedLogger } from '@/framework/renderer';
import { i18n } from '@/langs';
import { LIVE_STREAM } from '@/platform/media/renderer/liveCast';
import { openLivePlayer } from '@/platform/media/renderer/livePlayer';
import { toast } from '@/ui/toast';
import { onClassroomEvent } from '../../server/eventBus';
import { classroomReporter } from '../../server/reports';
import { useClassroomStore } from '../../server/store';
import { keepUp } from './keepUp';
import { reportPlaying } from './playReports';
import { createStreamPlayer } from './streamPlayer';
import type { FindStreamUrl } from './streamUrl';

const { SCREEN } = LIVE_STREAM;

/** The screen that the tutor shares, as the audience sees it. It ends with the page that calls this. */
export function createStuScreen(findStreamUrl: FindStreamUrl) {
  const store = useClassroomStore();
  // The tutor's voice and the computer's sound come with the camera.
  const video = Object.assign(document.createElement('video'), { autoplay: true, playsInline: true, muted: true });
  const player = openLivePlayer(video, scopedLogger('stuScreenShare', 'classroom'));
  onScopeDispose(() => player.close());
  reportPlaying(video, SCREEN);
  const network = reactive({ isOnline: navigator.onLine });
  /** A screen is or was to be seen, and the student hasn't read yet that the tutor has stopped. */
  let isStopNews = false;

  const stream = createStreamPlayer({
    player,
    findUrl: () => findStreamUrl(SCREEN),
    failed: (error) => classroomReporter.reportPlayError(store.roomId ?? '', SCREEN, error),
  });
  video.addEventListener('loadeddata', stream.loaded);
  keepUp(video, { latest: 1.5, pause: 60_000 });

  // A tutor who is back after a lost line says only this.
  onClassroomEvent('onReportDeskShareStateNotify', ({ result }) => {
    if (!result) return;
    const isShared = result.shareState === 1;
    store.$patch({ studentShareState: isShared, teacherShareMediaUid: isShared ? result.shareMediaUid : null });
  });
  onClassroomEvent('onStartCdnLiveNotify', ({ result }) => {
    if (!result?.streamIds.includes(SCREEN)) return;
    // A tutor who is back, perhaps from another device, sends another stream.
    if (store.studentShareState && !store.linkMicStatus) stream.play();
    store.studentShareState = true;
  });
  onClassroomEvent('onStopCdnLiveNotify', ({ result }) => {
    if (!result?.streamIds.includes(SCREEN)) return;
    store.studentShareState = false;
    if (isStopNews) toast(i18n.t('KVT_Liveportal_stuDueTeaStopScreenShare'));
    isStopNews = false;
  });
  watch(
    () => store.studentShareState,
    (isShared) => (isStopNews ||= isShared),
    { immediate: true, flush: 'sync' },
  );
  // The tutor has gone, and the screen with them.
  watch(
    () => store.teacherIsInLive && !store.endLiveStatus,
    (isThere) => {
      if (!isThere) store.studentShareState = false;
    },
  );
  // Whoever is on the stage sees it without the stream.
  watch(
    () => store.studentShareState && !store.linkMicStatus && network.isOnline,
    (isWatching) => (isWatching ? stream.play() : stream.stop()),
    { immediate: true },
  );
  for (const event of ['online', 'offline']) {
    const follow = () => (network.isOnline = navigator.onLine);
    addEventListener(event, follow);
    onScopeDispose(() => removeEventListener(event, follow));
  }

  return { video, stream, network };
}

export type StuScreen = ReturnType<typeof createStuScreen>;
