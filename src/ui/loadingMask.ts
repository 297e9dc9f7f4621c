import { ElLoading } from 'element-plus';

/** Covers the whole window until the function that it gives is called. What lies beneath gets no keys either. */
export function showLoadingMask(): () => void {
  const mask = ElLoading.service({ fullscreen: true, lock: true });
  const ended = new AbortController();
  const keepOut = (event: Event) => {
    // A question that has opened above it waits for an answer.
    if (mask.$el!.compareDocumentPosition(event.target as Node) & Node.DOCUMENT_POSITION_FOLLOWING) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  addEventListener('keydown', keepOut, { capture: true, signal: ended.signal });
  return () => {
    ended.abort();
    mask.close();
  };
}
