import { ElMessageBox, type ElMessageBoxOptions } from 'element-plus';
import { h, nextTick, type VNode } from 'vue';

interface BoxOptions extends Omit<ElMessageBoxOptions, 'message'> {
  message: string | (() => VNode);
  /** The box closes by itself when the signal comes. */
  until?: AbortSignal;
  /** Neither the Escape key nor the way to another page closes it. */
  needsAnswer?: boolean;
}

/** What closes each box that is open. */
const open = new Set<() => void>();

/** What `ask` and `tell` open. Ends when the box closes, whatever closes it: true with the button that confirms. */
export async function openBox({ message, until, needsAnswer = false, ...options }: BoxOptions): Promise<boolean> {
  if (until?.aborted) return false;
  let closeNow: () => void;
  // The kit says how to close this one only when it draws the message.
  const close = () => void nextTick(() => closeNow());
  const ended = new AbortController();
  open.add(close);
  until?.addEventListener('abort', close, { signal: ended.signal });
  if (!needsAnswer) addEventListener('hashchange', close, { signal: ended.signal });
  try {
    await ElMessageBox({
      showClose: false,
      closeOnClickModal: false,
      // The kit would close it without a word to whoever waits.
      closeOnHashChange: false,
      closeOnPressEscape: !needsAnswer,
      // The box gets the focus, and passes it on.
      autofocus: false,
      ...options,
      message: (ways) => {
        closeNow = ways.close;
        return typeof message === 'string' ? h('p', message) : message();
      },
    });
    return true;
  } catch {
    return false;
  } finally {
    open.delete(close);
    ended.abort();
  }
}

export const closeBoxes = () => open.forEach((close) => close());
