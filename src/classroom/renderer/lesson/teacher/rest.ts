import { computed, watch, type ComputedRef } from 'vue';
import { LIVE_STATE } from '@/platform/media/renderer/liveCast';
import { useClassroomStore } from '../../server/store';
import { insist, whileNewest } from '../live/insist';
import type { LivecastRTCUtils } from '../live/livecastRTCUtils';

/** Nothing of the lesson can be seen or heard just now. */
export function useIsAtRest(): ComputedRef<boolean> {
  const store = useClassroomStore();
  return computed(() => store.mute && store.videoMute && store.shareActive && !store.livePortOn.size);
}

/** The lesson's breaks. What the room hasn't heard of them it is told again, for as long as it is so. */
export function createRest(live: LivecastRTCUtils) {
  const store = useClassroomStore();
  const isTeaching = () => !store.mute || !store.videoMute || !store.shareActive;
  const pause = async () => (await live.pauseLiveCast()).code === 0 || undefined;
  const resume = async () => (await live.resumeLiveCast()).code === 0 || undefined;

  watch(
    () => isTeaching() && store.liveCastState === LIVE_STATE.PAUSED,
    async (isOver, _before, onCleanup) => void (isOver && (await insist(resume, whileNewest(onCleanup)))),
  );

  return {
    /** Once nothing of the tutor is sent any more. False: the room hasn't heard of it yet. */
    async begin(): Promise<boolean> {
      if (await pause().catch(() => undefined)) return true;
      void insist(pause, () => Boolean(store.liveId) && !isTeaching());
      return false;
    },
  };
}
