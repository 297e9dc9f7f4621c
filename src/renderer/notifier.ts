import { MAIN_EVENTS } from '@/common/messages';
import type { TrayNotice } from '@/common/trayNotice';
import { runtime } from '@/platform/runtime/renderer';

/** Pixels. */
const SIZE = 96;
/** Milliseconds for which a notice waits for its picture. */
const PATIENCE = 1000;

/** What the tray hears reaches it in order, though pictures take their time. */
let told = Promise.resolve();

/**
 * Draws the person's attention to a chat message through the tray; a click there opens the message's route. The icon is the
 * address of any picture that this page can show. Nothing is told any more once the signal says so.
 */
export function notifyIm({ icon, title, content, path }: Omit<TrayNotice, 'type'>, over: AbortSignal): void {
  const picture = inTime(draw(icon));
  told = told.then(async () => {
    const drawn = await picture;
    if (!over.aborted) runtime.send(MAIN_EVENTS.TRAY_NOTICE, { type: 'im', icon: drawn, title, content, path });
  });
}

/** The person is reading the chat at this path. */
export function tellRead(path: string): void {
  told = told.then(() => runtime.send(MAIN_EVENTS.CHAT_READ, path));
}

/** The picture as a data address: the tray takes nothing from a server. */
async function draw(address: string): Promise<string> {
  const picture = new Image();
  picture.crossOrigin = 'anonymous';
  picture.src = address;
  await picture.decode();
  const canvas = document.createElement('canvas');
  canvas.width = canvas.height = SIZE;
  const { naturalWidth: width, naturalHeight: height } = picture;
  const side = Math.min(width, height);
  canvas.getContext('2d')!.drawImage(picture, (width - side) / 2, (height - side) / 2, side, side, 0, 0, SIZE, SIZE);
  return canvas.toDataURL();
}

/** Without a picture the tray shows its own. */
const inTime = (picture: Promise<string>) =>
  Promise.race([picture.catch(() => ''), new Promise<string>((resolve) => setTimeout(resolve, PATIENCE, ''))]);
