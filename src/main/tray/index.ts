import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { MAIN_EVENTS } from '@/common/messages';
import { injector } from '@/framework/main';
import { i18n } from '@/langs';
import { followLanguage } from '@/langs/main/followLanguage';
import type { Application } from '../application';
import { closeForGood, showMainWindow } from '../mainWindow';
import { ORVANE_TRAY, TRAY_NOTIFIER, TrayNotifierService } from './trayNotifier';

/** Puts the application into the system tray, once its main window is there. */
export async function installTray(app: Application): Promise<void> {
  const { messages, pages } = app.runtime;
  const icon = await readFile(join(pages, 'static/icons/icon.png'));
  const tray = app.runtime.openTray({ title: 'Orvane', icon });
  injector.register(ORVANE_TRAY, tray);
  const notifier = new TrayNotifierService({ tray, icon, pages, showMainWindow: () => showMainWindow(app) });
  injector.register(TRAY_NOTIFIER, notifier);

  messages.on(MAIN_EVENTS.TRAY_NOTICE, ({ window }, notice) => void notifier.createMessage({ ...notice, window }));
  messages.on(MAIN_EVENTS.CHAT_READ, (_sender, path) => notifier.chatRead(path));

  await followLanguage(() => {
    tray.menu = [
      { label: i18n.t('OV_Icon_OpenOrvane'), click: () => showMainWindow(app) },
      { label: i18n.t('OV_Icon_Exit'), click: () => void closeForGood(app) },
    ];
  });
}
