import type { AppWindow } from '@/platform/runtime/main/types';
import { injector } from '../common/injector';
import { BI_REPORTER, USAGE_EVENT, type BIReporter } from '../common/reporter';
import { server } from './server';

/** Hands usage events to the main window, which sends them. */
class MainReporter implements BIReporter {
  constructor(private readonly win: AppWindow) {}

  report: BIReporter['report'] = (eventId, eventLabel, body, isOperationalData = false) => {
    this.win.page.send(USAGE_EVENT, { eventId, eventLabel, body, isOperationalData });
  };
}

/** Lets the controller and every window report through the main window. */
export function registerBIReporter(mainWindow: AppWindow): void {
  server.registerService(BI_REPORTER, new MainReporter(mainWindow));
  injector.register(BI_REPORTER, new MainReporter(mainWindow));
}
