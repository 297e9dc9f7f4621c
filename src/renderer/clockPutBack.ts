/** Milliseconds. Clocks are put right by less all the time. */
const PUT_BACK = 1000;

const TYPES = [
  ...['click', 'dblclick', 'contextmenu', 'mousedown', 'mouseup', 'mouseover', 'mouseout', 'pointerdown', 'pointerup', 'pointercancel'],
  ...['keydown', 'keyup', 'beforeinput', 'input', 'change', 'compositionstart', 'compositionupdate', 'compositionend', 'submit'],
  ...['focusin', 'focusout', 'paste', 'copy', 'cut', 'dragstart', 'dragenter', 'dragover', 'dragleave', 'drop', 'dragend'],
];

/**
 * Of two listeners for one event Vue leaves out the second if it was added later than the event came, and looks at the clock
 * for that. Once the clock has been put back, all are too new until it has caught up: events then bear the time that it
 * would be.
 */
export function hearWithClockPutBack(): void {
  const lead = () => Date.now() - performance.now();
  let furthest = lead();
  const date = (event: Event) => {
    const now = lead();
    furthest = Math.max(furthest, now);
    if (furthest - now > PUT_BACK) (event as { _vts?: number })._vts = furthest + performance.now();
  };
  for (const type of TYPES) addEventListener(type, date, true);
}
