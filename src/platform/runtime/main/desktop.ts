import { setTimeout as delay } from 'node:timers/promises';
import type { Bounds, SizeLimits } from './types';
import { readWords, words, type Atom, type X11Session } from './x11Session';

/** What the desktop shows of a window, by its X11 name. */
const STATES = {
  alwaysOnTop: ['_NET_WM_STATE_ABOVE'],
  skipTaskbar: ['_NET_WM_STATE_SKIP_TASKBAR', '_NET_WM_STATE_SKIP_PAGER'],
  fullScreen: ['_NET_WM_STATE_FULLSCREEN'],
  attention: ['_NET_WM_STATE_DEMANDS_ATTENTION'],
  maximised: ['_NET_WM_STATE_MAXIMIZED_VERT', '_NET_WM_STATE_MAXIMIZED_HORZ'],
} as const;

export type DesktopState = keyof typeof STATES;

const CLIENT_MESSAGE = 33;
/** Window managers do what a person wants, and weigh what a program asks for itself. */
const BY_PERSON = 2;
/** Both masks that a window manager listens with: structure notify and redirect. */
const TO_WINDOW_MANAGER = 0x180000;

/** The windows of an X11 desktop, for what the browser has no word for. */
export class DesktopWindows {
  constructor(private readonly session: X11Session) {}

  /** The window whose title holds a text. Titles reach the desktop a moment after the page has set them. */
  async find(title: string): Promise<number | undefined> {
    for (let attempt = 0; attempt < 100; attempt++) {
      const windows = readWords(await this.session.read(this.session.root, '_NET_CLIENT_LIST'));
      for (const id of windows.reverse()) {
        if ((await this.session.read(id, '_NET_WM_NAME')).toString().includes(title)) return id;
      }
      await delay(20);
    }
    return undefined;
  }

  /** Settles when the window manager hears of it before whatever the browser then asks for. */
  async setState(id: number, state: DesktopState, on: boolean): Promise<void> {
    const [first, second] = STATES[state];
    this.#ask(id, '_NET_WM_STATE', on ? 1 : 0, this.session.atom(first), second ? this.session.atom(second) : 0, 1);
    await this.session.read(id, '_NET_WM_STATE');
  }

  async isFullHeight(id: number): Promise<boolean> {
    return readWords(await this.session.read(id, '_NET_WM_STATE')).includes(this.session.atom('_NET_WM_STATE_MAXIMIZED_VERT'));
  }

  /** The window that has the keyboard. */
  async findActive(): Promise<number | undefined> {
    return readWords(await this.session.read(this.session.root, '_NET_ACTIVE_WINDOW'))[0];
  }

  activate(id: number): void {
    this.#ask(id, '_NET_ACTIVE_WINDOW', BY_PERSON);
  }

  removeFrame(id: number): void {
    // Flags: the third word, "decorations", holds; it names none. The browser names them all again when the desktop's theme changes.
    this.session.keep(id, '_MOTIF_WM_HINTS', '_MOTIF_WM_HINTS', words(2, 0, 0, 0, 0));
  }

  refuseKeyboard(id: number): void {
    // Flags: the second word, "input", holds.
    this.session.write(id, 'WM_HINTS', 'WM_HINTS', words(1, 0, 0, 0, 0, 0, 0, 0, 0));
  }

  /** In the page's pixels, as below; `scale` tells how many of the screen's make one. */
  place(id: number, bounds: Partial<Bounds>, scale: number): void {
    const change = Object.entries(bounds).map(([name, value]) => [name, Math.round(value * scale)]);
    this.session.client.ConfigureWindow(id, Object.fromEntries(change) as Partial<Bounds>);
  }

  /** What the frame adds to a window's width and height, in the screen's pixels. */
  async frameOf(id: number): Promise<[across: number, down: number]> {
    const extents = await this.session.read(id, '_NET_FRAME_EXTENTS');
    if (extents.length < 16) return [0, 0];
    const [left = 0, right = 0, top = 0, bottom = 0] = [0, 4, 8, 12].map((offset) => extents.readUInt32LE(offset));
    return [left + right, top + bottom];
  }

  limitSize(id: number, limits: SizeLimits, scale: number): void {
    const { minWidth = 1, minHeight = 1, maxWidth = 32_767, maxHeight = 32_767 } = limits;
    // Flags: smallest and largest size hold. Five unused words stand before them, nine behind.
    const sizes = [minWidth, minHeight, maxWidth, maxHeight].map((size) => Math.floor(size * scale));
    const hints = words(16 | 32, 0, 0, 0, 0, ...sizes, 0, 0, 0, 0, 0, 0, 0, 0, 0);
    this.session.write(id, 'WM_NORMAL_HINTS', 'WM_SIZE_HINTS', hints);
  }

  /** Keeps a window in front of its parent. */
  setParent(id: number, parentId: number): void {
    this.session.write(id, 'WM_TRANSIENT_FOR', 'WINDOW', words(parentId));
  }

  /** Asks the window manager for something about a window. */
  #ask(id: number, what: Atom, ...values: readonly number[]): void {
    const { client, root } = this.session;
    const five = Array.from({ length: 5 }, (_, index) => values[index] ?? 0);
    const message = Buffer.concat([Buffer.from([CLIENT_MESSAGE, 32, 0, 0]), words(id, this.session.atom(what), ...five)]);
    client.SendEvent(root, 0, TO_WINDOW_MANAGER, message);
  }
}
