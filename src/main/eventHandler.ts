import { MAIN_EVENTS, WINDOW_KIND } from '@/common/messages';
import type { Application } from './application';

/** The general requests of the windows that belong to no other module. */
export function installEventHandler(app: Application): void {
  const { messages } = app.runtime;
  messages.on(MAIN_EVENTS.OPEN_EXTERNALLY, (_sender, address) => void app.runtime.openExternally(address));
  messages.on(MAIN_EVENTS.EXIT, app.quit);
  messages.answer(MAIN_EVENTS.SET_AUTOMATIC_STARTUP, (_sender, on) => app.runtime.openAtLogin(on, startCommand()), {
    from: [WINDOW_KIND.MAIN],
  });
  messages.on(MAIN_EVENTS.OPEN_SOURCE_NOTICE, async () => {
    const path = 'static/open_source/open_source.htm';
    await app.runtime.openWindow({ kind: WINDOW_KIND.OPEN_SOURCE, path, width: 936, height: 618 });
  });
}

/** What started this run: the launcher, where there is one, sees to the local service too. */
function startCommand(): string[] {
  const { ORVANE_LAUNCHER: launcher } = process.env;
  const [program, ...args] = process.argv.slice(1);
  return [process.execPath, ...(launcher ? [launcher, 'start'] : [program!]), ...args];
}
