/*
 * Ties the windows' general requests to the runtime and the application. While it does so, it also
 * starts a check of the startup setting against the system, and doesn't wait for its outcome.
 */
import { MAIN_EVENTS } from '@/common/messages';
import { WINDOW_KIND } from '@/framework/common/windows';
import { configStore } from '@/framework/main';
import type { Application } from './application';
import { loginCommand, startCommand } from './startCommand';

/** The general requests of the windows that belong to no other module. */
export function installEventHandler(app: Application): void {
  const { messages } = app.runtime;
  messages.answer(MAIN_EVENTS.OPEN_EXTERNALLY, (_sender, address) => app.runtime.openExternally(address));
  messages.answer(MAIN_EVENTS.SAVE_AS, async ({ window }, address, name) => {
    await window.askForPlace(name, address);
  });
  messages.on(MAIN_EVENTS.EXIT, app.quit);
  messages.answer(MAIN_EVENTS.SET_AUTOMATIC_STARTUP, (_sender, on) => app.runtime.openAtLogin(on, loginCommand()));
  void forgetLostStartup(app);
  messages.on(MAIN_EVENTS.OPEN_SOURCE_NOTICE, async () => {
    const path = 'static/open_source/open_source.html';
    await app.runtime.openWindow({ kind: WINDOW_KIND.OPEN_SOURCE, path, width: 936, height: 618 });
  });
}

/** The setting says what is in force. */
async function forgetLostStartup({ runtime }: Application): Promise<void> {
  const isSet = configStore().getItem('my.automaticStartup');
  // The system is asked only when the setting is on. If the application no longer opens at login,
  // the setting is turned off; a setting that is off is left alone, whatever the system says.
  if (isSet && !(await runtime.opensAtLogin(startCommand()[1]!))) configStore().setItem('my.automaticStartup', false, true);
}
