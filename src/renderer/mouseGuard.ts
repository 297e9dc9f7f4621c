import type { Logger } from '@/framework/common/logger';

/** The mouse's back and forward buttons leave the person on the current page. */
export function keepMouseFromNavigating(logger: Logger): void {
  addEventListener('mousedown', ({ button }) => button === 0 || button === 2 || logger.info('mousedown', button));
  addEventListener('mouseup', (event) => event.button > 2 && event.preventDefault(), { capture: true });
}

/** Some people press everything twice. The second press closes neither the menu nor the dialog that the first one has opened. */
export function keepDoubleClicksFromClosing(): void {
  const stop = (event: MouseEvent) => {
    const pressed = event.target as Element;
    if (event.detail < 2 || !(pressed.matches('.el-overlay-dialog') || pressed.closest('[popovertarget], .el-dropdown'))) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  addEventListener('click', stop, { capture: true });
}
