import type { PageRuntime } from '@/platform/runtime/renderer/types';
import { LOG_LINES, log, type LogBatch } from '../common/logger';

/** Lines wait this long for company, in milliseconds. */
const PAUSE = 250;

/** Sends the page's log lines to the controller, many at a time, and what is left when the page goes. */
export function sendLogLines(page: PageRuntime): void {
  const waiting = new Map<string, LogBatch>();
  let timer: ReturnType<typeof setTimeout> | undefined;

  const flush = () => {
    clearTimeout(timer);
    timer = undefined;
    if (waiting.size > 0) page.send(LOG_LINES, [...waiting.values()]);
    waiting.clear();
  };

  log.writeTo((file, line, limits) => {
    const batch = waiting.get(file);
    if (batch) batch.text += `\n${line}`;
    else waiting.set(file, { file, text: line, limits });
    timer ??= setTimeout(flush, PAUSE);
  });
  addEventListener('pagehide', flush);
}
