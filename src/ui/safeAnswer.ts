/** Marks the button of a question that has the focus first, and shows it. What comes by itself has none: nobody answers it unread. */
export const SAFE_ANSWER = 'safe-answer';

/**
 * Begins with the window's page. A question that opens passes the focus on to its safe answer, but not before the key that has
 * opened it is up: it would answer, too.
 */
export function focusSafeAnswers(): void {
  let isKeyDown = false;
  const passOn = () => {
    const question = document.activeElement;
    if (!isKeyDown && question?.matches('.el-message-box, .el-dialog')) question.querySelector<HTMLElement>(`.${SAFE_ANSWER}`)?.focus();
  };
  addEventListener('keydown', () => (isKeyDown = true), true);
  addEventListener(
    'keyup',
    () => {
      isKeyDown = false;
      passOn();
    },
    true,
  );
  // Whoever lets it go in another window isn't heard here.
  addEventListener('blur', () => (isKeyDown = false));
  // The kit looks whether the question has taken the focus, and goes on to another button if not.
  document.addEventListener('focusin', () => queueMicrotask(passOn));
}
