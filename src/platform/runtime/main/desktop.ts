import { setTimeout as delay } from 'node:timers/promises';
import type { Client } from 'x11';
import type { Bounds, SizeLimits } from './types';

/** What the desktop shows of a window, by its X11 name. */
const STATES = {
  alwaysOnTop: ['_NET_WM_STATE_ABOVE'],
  skipTaskbar: ['_NET_WM_STATE_SKIP_TASKBAR', '_NET_WM_STATE_SKIP_PAGER'],
  fullScreen: ['_NET_WM_STATE_FULLSCREEN'],
  attention: ['_NET_WM_STATE_DEMANDS_ATTENTION'],
} as const;

export type DesktopState = keyof typeof STATES;

const ATOMS = [
  ...Object.values(STATES).flat(),
  '_NET_WM_STATE',
  '_NET_CLIENT_LIST',
  '_NET_WM_NAME',
  '_NET_FRAME_EXTENTS',
  '_MOTIF_WM_HINTS',
  'WM_NORMAL_HINTS',
  'WM_SIZE_HINTS',
  'WM_TRANSIENT_FOR',
  'WINDOW',
] as const;

type Atom = (typeof ATOMS)[number];

const REPLACE = 0;
const CLIENT_MESSAGE = 33;
/** Both masks that a window manager listens with: structure notify and redirect. */
const TO_WINDOW_MANAGER = 0x180000;
const LONGEST = 2 ** 31 - 1;

function words(...values: readonly number[]): Buffer {
  const data = Buffer.alloc(4 * values.length);
  values.forEach((value, index) => data.writeUInt32LE(value >>> 0, 4 * index));
  return data;
}

/** The windows of an X11 desktop, for what the browser has no word for. */
export class DesktopWindows {
  private constructor(
    private readonly client: Client,
    private readonly root: number,
    private readonly atoms: ReadonlyMap<Atom, number>,
    ended: () => void,
  ) {
    client.on('end', ended);
    // Windows close while they are asked; the answers tell so.
    client.on('error', () => {});
  }

  static async open(ended: () => void): Promise<DesktopWindows> {
    const x11 = await import('x11');
    const display = await new Promise<import('x11').Display>((resolve, reject) => {
      x11.createClient((error, value) => (error ? reject(error) : resolve(value)));
    });
    const { client, screen } = display;
    const atoms = await Promise.all(
      ATOMS.map(
        (name) =>
          new Promise<[Atom, number]>((resolve, reject) => {
            client.InternAtom(false, name, (error, atom) => (error ? reject(error) : resolve([name, atom])));
          }),
      ),
    );
    return new DesktopWindows(client, screen[0]?.root ?? 0, new Map(atoms), ended);
  }

  close(): void {
    this.client.terminate();
  }

  /** The window whose title holds a text. Titles reach the desktop a moment after the page has set them. */
  async find(title: string): Promise<number | undefined> {
    for (let attempt = 0; attempt < 100; attempt++) {
      const list = await this.#read(this.root, '_NET_CLIENT_LIST');
      for (let offset = list.length - 4; offset >= 0; offset -= 4) {
        const id = list.readUInt32LE(offset);
        if ((await this.#read(id, '_NET_WM_NAME')).toString().includes(title)) return id;
      }
      await delay(20);
    }
    return undefined;
  }

  setState(id: number, state: DesktopState, on: boolean): void {
    const [first, second] = STATES[state];
    const message = Buffer.concat([
      Buffer.from([CLIENT_MESSAGE, 32, 0, 0]),
      words(id, this.#atom('_NET_WM_STATE'), on ? 1 : 0, this.#atom(first), second ? this.#atom(second) : 0, 1, 0),
    ]);
    this.client.SendEvent(this.root, 0, TO_WINDOW_MANAGER, message);
  }

  removeFrame(id: number): void {
    // Flags: the third word, "decorations", holds; it names none.
    this.#write(id, '_MOTIF_WM_HINTS', '_MOTIF_WM_HINTS', words(2, 0, 0, 0, 0));
  }

  /** In the page's pixels, as below; `scale` tells how many of the screen's make one. */
  place(id: number, bounds: Partial<Bounds>, scale: number): void {
    const change = Object.entries(bounds).map(([name, value]) => [name, Math.round(value * scale)]);
    this.client.ConfigureWindow(id, Object.fromEntries(change) as Partial<Bounds>);
  }

  /** What the frame adds to a window's width and height, in the screen's pixels. */
  async frameOf(id: number): Promise<[across: number, down: number]> {
    const extents = await this.#read(id, '_NET_FRAME_EXTENTS');
    if (extents.length < 16) return [0, 0];
    const [left = 0, right = 0, top = 0, bottom = 0] = [0, 4, 8, 12].map((offset) => extents.readUInt32LE(offset));
    return [left + right, top + bottom];
  }

  limitSize(id: number, limits: SizeLimits, scale: number): void {
    const { minWidth = 1, minHeight = 1, maxWidth = 32_767, maxHeight = 32_767 } = limits;
    // Flags: smallest and largest size hold. Five unused words stand before them, nine behind.
    const sizes = [minWidth, minHeight, maxWidth, maxHeight].map((size) => Math.floor(size * scale));
    const hints = words(16 | 32, 0, 0, 0, 0, ...sizes, 0, 0, 0, 0, 0, 0, 0, 0, 0);
    this.#write(id, 'WM_NORMAL_HINTS', 'WM_SIZE_HINTS', hints);
  }

  /** Keeps a window in front of its parent. */
  setParent(id: number, parentId: number): void {
    this.#write(id, 'WM_TRANSIENT_FOR', 'WINDOW', words(parentId));
  }

  #atom(name: Atom): number {
    return this.atoms.get(name) ?? 0;
  }

  #write(id: number, name: Atom, type: Atom, data: Buffer): void {
    this.client.ChangeProperty(REPLACE, id, this.#atom(name), this.#atom(type), 32, data);
  }

  #read(id: number, name: Atom): Promise<Buffer> {
    return new Promise((resolve) => {
      this.client.GetProperty(0, id, this.#atom(name), 0, 0, LONGEST, (error, property) =>
        resolve(error ? Buffer.alloc(0) : property.data),
      );
    });
  }
}
