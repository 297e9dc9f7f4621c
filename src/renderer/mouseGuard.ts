import type { Logger } from '@/framework/common/logger';

/**
 * Keeps the mouse's back and forward buttons on the current page: a new entry with the same address stands in front
 * of the step that the browser is about to take.
 */
export function keepMouseFromNavigating(logger: Logger): void {
  addEventListener('mousedown', ({ button }) => {
    if (button === 0 || button === 2) return;
    logger.info('mousedown', button);
    history.pushState(history.state, '', location.href);
  });
}
