import { MAIN_EVENTS } from '@/common/messages';
import type { TrayNotice } from '@/common/trayNotice';
import { runtime } from '@/platform/runtime/renderer';

/** Draws the person's attention to a chat message through the tray; a click there opens the message's route. */
export function notifyIm({ icon, title, content, path }: Omit<TrayNotice, 'type'>): void {
  runtime.send(MAIN_EVENTS.TRAY_NOTICE, { type: 'im', icon, title, content, path });
}
