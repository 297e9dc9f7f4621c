import { onScopeDispose } from 'vue';
import { runtime } from '@/platform/runtime/renderer';
import { CONFERENCE_EVENTS } from '../../common/messages';

/** Tells when the window is about to go out of sight, and when it is back. */
export function useWindowInSight(tell: (isInSight: boolean) => void): void {
  const look = () => tell(!document.hidden);
  document.addEventListener('visibilitychange', look);
  onScopeDispose(() => document.removeEventListener('visibilitychange', look));
  onScopeDispose(runtime.on(CONFERENCE_EVENTS.STOP_VIDEO, () => tell(false)));
  onScopeDispose(runtime.on(CONFERENCE_EVENTS.FOCUSED, look));
}
