import { onScopeDispose } from 'vue';
import { runtime } from '@/platform/runtime/renderer';
import { CONFERENCE_EVENTS, CONFERENCE_MAIN_EVENTS } from '../../common/messages';

/**
 * Tells when the screen is locked and unlocked. Where the system doesn't say so, the page can't be seen meanwhile; only the
 * controller knows whether its window is just minimised.
 */
export function useScreenLock({ screenLocked }: { screenLocked(isLocked: boolean): void }): void {
  const look = () => (document.hidden ? runtime.send(CONFERENCE_MAIN_EVENTS.HIDDEN) : screenLocked(false));
  document.addEventListener('visibilitychange', look);
  onScopeDispose(() => document.removeEventListener('visibilitychange', look));
  onScopeDispose(runtime.on(CONFERENCE_EVENTS.SCREEN_LOCKED, screenLocked));
}
