import type { AppWindow, Messages } from '@/platform/runtime/main/types';
import { injector } from '../common/injector';
import { BI_REPORTER, USAGE_DUE, USAGE_EVENT, USAGE_SENT, type BIReporter } from '../common/reporter';
import { server } from './server';

/** Nobody waits longer for a service that doesn't answer. */
const PATIENCE = 3000;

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

/** Ends once the main window has sent all usage events, so that it can go. */
export async function usageSent(mainWindow: AppWindow, messages: Messages): Promise<void> {
  let stopListening!: () => void;
  let timer!: ReturnType<typeof setTimeout>;
  await new Promise<void>((resolve) => {
    stopListening = messages.on(USAGE_SENT, () => resolve());
    timer = setTimeout(resolve, PATIENCE);
    mainWindow.page.send(USAGE_DUE);
  });
  clearTimeout(timer);
  stopListening();
}
