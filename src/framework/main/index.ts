import { join } from 'node:path';
import type { ConsoleMessage, Dispose, Messages } from '@/platform/runtime/main/types';
import { ACCOUNT } from '../common/account';
import { injector } from '../common/injector';
import { log, type Logger } from '../common/logger';
import { CONFIG_STORE, STATE_STORE } from '../common/stores';
import { PERSON_WINDOWS } from '../common/windows';
import { FileHandler } from './files';
import { LogFiles } from './logFiles';
import { server } from './server';
import { openStores } from './stores';

export { eventBus, attach } from '../common/events';
export { injector } from '../common/injector';
export { log, logger, scopedLogger } from '../common/logger';
export { report } from '../common/reporter';
export { configStore, stateStore } from '../common/stores';
export { initMain } from './account';
export { registerBIReporter, usageSent } from './reporter';
export { server } from './server';

let logFiles: LogFiles | undefined;
let settingsFiles: FileHandler | undefined;

/** Comes first: gives logs and settings their folder. Log lines written before wait for it. */
export function startFramework(userData: string): void {
  logFiles = new LogFiles(join(userData, 'logs'));
  log.writeTo(logFiles.write);
  settingsFiles = new FileHandler(userData);
}

/** Loads the settings and the state and offers them to the windows. */
export function initMainStorage(): void {
  if (!settingsFiles) throw new Error('startFramework must come before initMainStorage');
  openStores(settingsFiles);
}

/** Opens the services and the log to the pages; what is registered later is offered too. */
export function connectPages(messages: Messages): void {
  server.connect(messages);
  logFiles?.receive(messages);
}

/**
 * What a page of a kind needs at once, for `WindowOptions.handOver`: settings, state and, if it acts for the person,
 * account by the names of their services.
 */
export function handOver(kind: string): Record<string, unknown> {
  return {
    [CONFIG_STORE.name]: injector.get(CONFIG_STORE)?.getStore(),
    [STATE_STORE.name]: injector.get(STATE_STORE)?.getStore(),
    ...(PERSON_WINDOWS.includes(kind) && { [ACCOUNT.name]: injector.get(ACCOUNT)?.getAccountInfo() }),
  };
}

/** Before quitting: waits until settings and logs are in their files. */
export async function flush(): Promise<void> {
  await settingsFiles?.flush();
  logFiles?.flush();
}

const CONSOLE_LEVELS = ['debug', 'info', 'warn', 'error'] as const;

/** Writes a page's console through a logger. The page's own lines begin with a date, which the logger's replaces. */
export function applyLogger(target: {
  logger: Logger;
  page: { on(event: 'console', listener: (message: ConsoleMessage) => void): Dispose };
  label: string;
}): Dispose {
  return target.page.on('console', ({ level, text }) => {
    target.logger[CONSOLE_LEVELS[level]](target.label, text.slice(text.indexOf(']') + 1));
  });
}
