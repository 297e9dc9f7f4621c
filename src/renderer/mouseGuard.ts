/** Some people press everything twice. The second press neither closes what the first one has opened, nor takes its focus. */
export function keepDoubleClicksFromClosing(): void {
  const stop = (event: MouseEvent) => {
    const pressed = event.target as Element;
    const hasOpened = pressed.matches('.el-overlay-dialog') || pressed.closest('button:is([popovertarget], [aria-expanded]), .el-select');
    if (event.detail < 2 || !hasOpened) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  for (const type of ['mousedown', 'click'] as const) addEventListener(type, stop, { capture: true });
}

/** Whether it can hardly be seen, maybe because it is only just coming in. */
export function isFaint(element: Element | null): boolean {
  return !!element && (Number(getComputedStyle(element).opacity) < 0.5 || isFaint(element.parentElement));
}

/**
 * Buttons that show only under the mouse stay in sight once a finger has come, and a tap presses none that was unseen before it.
 * The browser doesn't know of every touchscreen, and some desktops move the mouse to where a finger comes down.
 */
export function keepTapsFromUnseenButtons(): void {
  let isUnseen = false;
  const begin = ({ target }: TouchEvent) => {
    isUnseen = isFaint((target as Element).closest('button'));
    document.documentElement.classList.add('by-finger');
  };
  addEventListener('touchstart', begin, { capture: true, passive: true });
  addEventListener('touchend', (event) => isUnseen && event.preventDefault(), { capture: true, passive: false });
}
