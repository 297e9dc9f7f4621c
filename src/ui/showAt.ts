const EDGE = 8;

/** Shows a popover with its corner at a place of the window, moved so far that all of it can be seen. */
export function showAt(popover: HTMLElement, x: number, y: number): void {
  popover.showPopover();
  const { offsetWidth, offsetHeight } = popover;
  const start = getComputedStyle(popover).direction === 'rtl' ? x - offsetWidth : x;
  const left = Math.max(EDGE, Math.min(start, innerWidth - offsetWidth - EDGE));
  const top = Math.max(EDGE, Math.min(y, innerHeight - offsetHeight - EDGE));
  // The browser's own style ties it to all four sides, of which the right one wins where lines run to the left.
  popover.style.inset = `${top}px auto auto ${left}px`;
}

/** The same below a button, or above one at the lower edge: a second press mustn't meet anything else. */
export function showByButton(popover: HTMLElement, button: Element): void {
  const { left, right, top, bottom } = button.getBoundingClientRect();
  const x = getComputedStyle(button).direction === 'rtl' ? right : left;
  showAt(popover, x, bottom);
  const { offsetHeight } = popover;
  if (bottom + offsetHeight + EDGE > innerHeight && top > offsetHeight) showAt(popover, x, top - offsetHeight);
}

/** The same beside an element, towards the end of the line. */
export function showBeside(popover: HTMLElement, anchor: Element): void {
  const { left, right, top } = anchor.getBoundingClientRect();
  showAt(popover, getComputedStyle(anchor).direction === 'rtl' ? left - EDGE : right + EDGE, top);
}
