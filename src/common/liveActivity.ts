import { stateStore } from '@/framework/common/stores';

/** State key of the one live activity that the person may have; meetings and lessons look at it before they start. */
export const LIVE_ACTIVITY = 'my.multiMediaStatus.channel';

type LiveActivity = 'classroom' | 'conference';

declare module '@/framework/common/stores' {
  interface StateValues {
    'my.multiMediaStatus.channel': LiveActivity | '';
  }
}

/** Makes room for the next one. If another has begun meanwhile, that one goes on. */
export function endLiveActivity(activity: LiveActivity): void {
  const state = stateStore();
  if (state.getItem(LIVE_ACTIVITY) === activity) state.setItem(LIVE_ACTIVITY, '');
}
