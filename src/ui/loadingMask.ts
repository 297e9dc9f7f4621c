import { ElLoading } from 'element-plus';

/** Covers the whole window until the function that it gives is called. What lies beneath gets no keys either. */
export function showLoadingMask(): () => void {
  const mask = ElLoading.service({ fullscreen: true, lock: true });
  const ended = new AbortController();
  const keepOut = (event: Event) => {
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  addEventListener('keydown', keepOut, { capture: true, signal: ended.signal });
  return () => {
    ended.abort();
    mask.close();
  };
}
