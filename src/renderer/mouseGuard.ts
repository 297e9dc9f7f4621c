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

/** Some people press everything twice. The second press isn't for the room around the dialog that the first one has opened. */
export function keepDoubleClicksFromClosing(): void {
  const stop = (event: MouseEvent) => {
    if (event.detail > 1 && (event.target as Element).matches('.el-overlay-dialog')) event.stopPropagation();
  };
  addEventListener('click', stop, { capture: true });
}
