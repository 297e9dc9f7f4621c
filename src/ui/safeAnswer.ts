/** Marks the button of a box that has the focus first. */
export const SAFE_ANSWER = 'safe-answer';

let isKeyDown = false;

/** Begins with the window's page: a box must know of the key that has opened it. */
export function noteKeys(): void {
  addEventListener('keydown', () => (isKeyDown = true), true);
  addEventListener('keyup', () => (isKeyDown = false), true);
  // Whoever lets it go in another window isn't heard here.
  addEventListener('blur', () => (isKeyDown = false));
}

/**
 * While a box is open, it passes the focus on to the safe answer, but not before the key that has opened it is up: it would
 * answer, too. Returns what ends this.
 */
export function focusSafeAnswer(): () => void {
  const passOn = () => {
    const box = document.activeElement;
    if (!isKeyDown && box?.matches('.el-message-box')) box.querySelector<HTMLElement>(`.${SAFE_ANSWER}`)?.focus();
  };
  // The kit looks whether the box has taken the focus, and goes on to another button if not.
  const later = () => queueMicrotask(passOn);
  const ended = new AbortController();
  document.addEventListener('focusin', later, { signal: ended.signal });
  document.addEventListener('keyup', passOn, { signal: ended.signal });
  return () => ended.abort();
}
