import { readFileSync } from 'node:fs';
import { resolve, sep } from 'node:path';
import { RENDERER_EVENTS } from '@/common/messages';
import type { TrayNotice } from '@/common/trayNotice';
import { serviceKey } from '@/framework/common/service';
import type { AppWindow, Tray } from '@/platform/runtime/main';

const BLINK = 500;
const FLASH = 5000;

export interface TrayNotifierParts {
  tray: Tray;
  /** The tray's usual picture. */
  icon: Buffer;
  /** Folder in which "./static/" lies. */
  pages: string;
  showMainWindow(): void;
}

/** One notice, with the window that it concerns. */
export class TrayMessage {
  constructor(
    readonly icon: Buffer,
    readonly title: string,
    readonly content: string,
    readonly window: AppWindow,
    readonly path: string,
    private readonly tray: Tray,
  ) {}

  showNotification(): void {
    this.tray.showBalloon({ title: this.title, text: this.content, picture: this.icon });
  }

  clickHandler(): void {
    this.window.page.send(RENDERER_EVENTS.TRAY_NOTICE_CLICKED, this.path);
  }
}

/** Tells of new messages while nobody looks at the window. The newest notice takes the place of the one before. */
export class TrayNotifierService {
  #timer?: ReturnType<typeof setInterval>;
  #flashTimer?: ReturnType<typeof setTimeout>;
  /** The notice that the next click on the tray opens. */
  #message?: TrayMessage;

  constructor(private readonly parts: TrayNotifierParts) {
    parts.tray.on('click', () => {
      const message = this.#message;
      this.stopFlashTray();
      this.removeClickHandler();
      parts.showMainWindow();
      message?.clickHandler();
    });
  }

  createMessage({ type, icon, title, content, path, window }: TrayNotice & { window: AppWindow }): TrayMessage | undefined {
    if (type !== 'im') return undefined;
    const { tray } = this.parts;
    this.#message = new TrayMessage(this.pictureOf(icon), title, content, window, path, tray);
    this.blink(this.#message.icon);
    this.flash(window);
    this.#message.showNotification();
    return this.#message;
  }

  /** Whoever reads a chat sees what else is new. The next click opens the newest notice's chat until that one is read. */
  chatRead(path: string): void {
    this.stopFlashTray();
    if (this.#message?.path === path) this.removeClickHandler();
  }

  stopFlashTray(): void {
    if (!this.#timer) return;
    clearInterval(this.#timer);
    this.#timer = undefined;
    this.parts.tray.picture = this.parts.icon;
  }

  /** What no click opens any more isn't told any more either. */
  removeClickHandler(): void {
    this.#message = undefined;
    this.parts.tray.hideBalloon();
  }

  private blink(picture: Buffer): void {
    const { tray } = this.parts;
    clearInterval(this.#timer);
    tray.picture = picture;
    this.#timer = setInterval(() => (tray.picture = tray.picture ? null : picture), BLINK);
  }

  private flash(window: AppWindow): void {
    clearTimeout(this.#flashTimer);
    window.flash(true);
    this.#flashTimer = setTimeout(() => window.flash(false), FLASH);
  }

  private pictureOf(icon: string): Buffer {
    if (icon.includes('data:')) return Buffer.from(icon.slice(icon.indexOf(',') + 1), 'base64');
    const folder = resolve(this.parts.pages, 'static') + sep;
    const file = resolve(this.parts.pages, icon);
    if (!icon.startsWith('./static/') || !file.startsWith(folder)) return this.parts.icon;
    try {
      return readFileSync(file);
    } catch {
      return this.parts.icon;
    }
  }
}

export const ORVANE_TRAY = serviceKey<Tray>('OrvaneTray');
export const TRAY_NOTIFIER = serviceKey<TrayNotifierService>('trayNotifierServcie');
