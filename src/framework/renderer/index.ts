import type { PageRuntime } from '@/platform/runtime/renderer/types';
import { logger } from '../common/logger';
import { client } from './client';
import { sendLogLines } from './logLines';

export { eventBus } from '../common/events';
export { injector } from '../common/injector';
export { log, logger, scopedLogger } from '../common/logger';
export { report } from '../common/reporter';
export { configStore, stateStore } from '../common/stores';
export { initRenderer } from './account';
export { client } from './client';
export { initRendererStorage } from './stores';

/** Comes first: connects the page's services and its log with the controller. */
export function startFramework(page: PageRuntime): void {
  client.connect(page);
  sendLogLines(page);
  // Among others a failed call of a service whose caller doesn't wait for it.
  addEventListener('unhandledrejection', ({ reason }) => logger.error('Unhandled:', reason));
}
