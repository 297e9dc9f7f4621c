import { computed, onScopeDispose, readonly, ref, watch } from 'vue';
import { scopedLogger } from '@/framework/renderer';
import { LIVE_STATE, LIVE_STREAM } from '@/platform/media/renderer/liveCast';
import { onClassroomEvent } from '../../server/eventBus';
import { classroomReporter } from '../../server/reports';
import { useClassroomStore } from '../../server/store';
import type { LivecastRTCUtils } from '../live/livecastRTCUtils';
import { recordLayout } from './recordLayout';

const log = scopedLogger('recordContainer', 'classroom');

/** In a whole lesson, until the tutor tries it again. */
const RETRIES = 3;
/** Milliseconds; the longer one once the tutor has read of it. */
const RETRY_PAUSE = 2000;
const LATER_PAUSE = 15_000;

const STOP = { streamId: LIVE_STREAM.RECORD, stopStream: true };

/** Keeps the stream that becomes the lesson's video, whenever the tutor's camera or screen is on air. */
export function createRecording(live: LivecastRTCUtils) {
  const store = useClassroomStore();
  /** "start": the room has not taken the news of it. The others are about the stream. */
  const failure = ref<'start' | 'retrying' | 'interrupted'>();
  const isOnAir = computed(() => (store.teacherShowCamera || !store.shareActive) && store.liveCastState !== LIVE_STATE.PAUSED);
  let retries = 0;
  /** The service has got the stream. */
  const isSet = ref(false);
  /** It gets nothing just now: the stream comes back by itself, with the latest picture. */
  let isAway = false;
  let isAnnounced = false;
  /** Another one makes what is under way void. */
  let turn = 0;
  onScopeDispose(() => turn++);

  async function stop(): Promise<void> {
    if (isSet.value) {
      const { code } = await live.updateCdnLive({ cdnLiveConverter: STOP });
      if (code !== 0) return log.error('The recording goes on:', code);
    }
    isSet.value = isAway = isAnnounced = false;
    failure.value = undefined;
  }

  async function announce(): Promise<void> {
    const answer = await live.startCdnLiveCastNotify({ streamIds: [LIVE_STREAM.RECORD] });
    isAnnounced = answer.code === 0;
    if (isAnnounced) return;
    classroomReporter.reportRecordError('joinChannel', answer.msg);
    failure.value = 'start';
  }

  async function push(): Promise<boolean> {
    const { code } = await live.updateCdnLive({
      cdnLiveConverter: recordLayout({
        screen: store.shareMediaUid,
        camera: store.teacherShowCamera ? store.teacherMediaUid : null,
        students: [...store.livePortOn.values()].map(({ streamId }) => streamId),
      }),
    });
    if (code === 0) isSet.value = true;
    else log.error('The recording has not taken the picture:', code);
    return code === 0;
  }

  async function follow(): Promise<void> {
    const own = ++turn;
    if (!isOnAir.value) return stop();
    while (!(await push())) {
      if (own !== turn || isAway) return;
      if (retries === RETRIES) failure.value = 'interrupted';
      else retries++;
      await new Promise((resolve) => setTimeout(resolve, failure.value === 'interrupted' ? LATER_PAUSE : RETRY_PAUSE));
      if (own !== turn) return;
    }
    if (own !== turn) return;
    failure.value = undefined;
    if (!isAnnounced) await announce();
  }

  watch([isOnAir, () => store.teacherShowCamera, () => store.shareMediaUid, () => [...store.livePortOn.keys()].join()], follow, {
    immediate: true,
  });

  onClassroomEvent('onCdnLiveChange', ({ streamId, isOnAir }) => {
    if (streamId !== LIVE_STREAM.RECORD) return;
    isAway = !isOnAir;
    if (isAway) failure.value = 'retrying';
    else if (failure.value) void follow();
  });

  return {
    isSet: readonly(isSet),
    failure: readonly(failure),
    /** After a failure that the person has read of. */
    async retry(): Promise<void> {
      if (failure.value === 'interrupted') failure.value = 'retrying';
      retries = 0;
      await follow();
    },
  };
}
