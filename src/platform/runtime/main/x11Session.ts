import { existsSync } from 'node:fs';
import type { Answer, Client, Display, Extensions } from 'x11';

/** Names that the desktop and its windows tell each other things by. */
const ATOMS = [
  'UTF8_STRING',
  'WINDOW',
  'WM_HINTS',
  'WM_NAME',
  'WM_NORMAL_HINTS',
  'WM_SIZE_HINTS',
  'WM_TRANSIENT_FOR',
  '_MOTIF_WM_HINTS',
  '_NET_ACTIVE_WINDOW',
  '_NET_CLIENT_LIST',
  '_NET_CLIENT_LIST_STACKING',
  '_NET_FRAME_EXTENTS',
  '_NET_WM_NAME',
  '_NET_WM_STATE',
  '_NET_WM_STATE_ABOVE',
  '_NET_WM_STATE_DEMANDS_ATTENTION',
  '_NET_WM_STATE_FULLSCREEN',
  '_NET_WM_STATE_HIDDEN',
  '_NET_WM_STATE_MAXIMIZED_HORZ',
  '_NET_WM_STATE_MAXIMIZED_VERT',
  '_NET_WM_STATE_SKIP_PAGER',
  '_NET_WM_STATE_SKIP_TASKBAR',
  '_NET_WM_WINDOW_TYPE',
  '_NET_WM_WINDOW_TYPE_DESKTOP',
  '_NET_WM_WINDOW_TYPE_DOCK',
] as const;

export type Atom = (typeof ATOMS)[number];

const REPLACE = 0;
const LONGEST = 2 ** 31 - 1;
/** Mask of the events that tell of a window's changed properties. */
const PROPERTY_CHANGE = 0x400000;

export function words(...values: readonly number[]): Buffer {
  const data = Buffer.alloc(4 * values.length);
  values.forEach((value, index) => data.writeUInt32LE(value >>> 0, 4 * index));
  return data;
}

export function readWords(data: Buffer): number[] {
  return Array.from({ length: Math.floor(data.length / 4) }, (_, index) => data.readUInt32LE(4 * index));
}

/** Nothing where the desktop refuses: most of the time the window has gone. */
export function ask<T>(request: (answer: Answer<T>) => void): Promise<T | undefined> {
  return new Promise((resolve) => request((error, value) => resolve(error ? undefined : value)));
}

/** Whether X11 has the application's windows. On other systems it shows nothing but its own programs. */
export function hasX11(): boolean {
  const { DISPLAY = '' } = process.env;
  // An earlier session may have left the name of a display that has gone.
  const [, local] = /^:(\d+)/.exec(DISPLAY) ?? [];
  return process.platform === 'linux' && (local ? existsSync(`/tmp/.X11-unix/X${local}`) : DISPLAY !== '');
}

/** A connection to an X11 desktop. */
export class X11Session {
  readonly client: Client;
  readonly root: number;
  /** Bits of a colour. */
  readonly depth: number;
  /** What is done when a window's property changes, by the numbers of both. */
  readonly #kept = new Map<string, () => void>();

  private constructor(
    { client, screen }: Display,
    private readonly atoms: ReadonlyMap<Atom, number>,
    ended: () => void,
  ) {
    this.client = client;
    this.root = screen[0]?.root ?? 0;
    this.depth = screen[0]?.root_depth ?? 24;
    client.on('end', ended);
    // Windows close while they are asked; the answers tell so.
    client.on('error', () => {});
    client.on('event', ({ name, wid, atom }) => name === 'PropertyNotify' && this.#kept.get(`${wid} ${atom}`)?.());
  }

  static async open(ended: () => void): Promise<X11Session> {
    const x11 = await import('x11');
    const display = await new Promise<Display>((resolve, reject) => {
      x11.createClient((error, value) => (error ? reject(error) : resolve(value)));
    });
    const { client } = display;
    const atoms = await Promise.all(
      ATOMS.map(
        (name) =>
          new Promise<[Atom, number]>((resolve, reject) => {
            client.InternAtom(false, name, (error, atom) => (error ? reject(error) : resolve([name, atom])));
          }),
      ),
    );
    return new X11Session(display, new Map(atoms), ended);
  }

  close(): void {
    this.client.terminate();
  }

  atom(name: Atom): number {
    return this.atoms.get(name) ?? 0;
  }

  /** An empty value where there is none. */
  async read(id: number, name: Atom): Promise<Buffer> {
    const property = await ask<{ data: Buffer }>((answer) =>
      this.client.GetProperty(0, id, this.atom(name), 0, 0, LONGEST, answer),
    );
    return property?.data ?? Buffer.alloc(0);
  }

  write(id: number, name: Atom, type: Atom, data: Buffer, unit: 8 | 32 = 32): void {
    this.client.ChangeProperty(REPLACE, id, this.atom(name), this.atom(type), unit, data);
  }

  /** Writes a property, and again whenever the window's own program has changed it; not for ever, if another one does the same. */
  keep(id: number, name: Atom, type: Atom, data: Buffer): void {
    let times = 1000;
    const write = () => this.write(id, name, type, data);
    const restore = (value: Buffer) => value.equals(data) || (times-- > 0 && write());
    this.#kept.set(`${id} ${this.atom(name)}`, () => void this.read(id, name).then(restore));
    this.client.ChangeWindowAttributes(id, { eventMask: PROPERTY_CHANGE });
    write();
  }

  /** One of the desktop's extensions; nothing where it lacks that. */
  extension<Name extends keyof Extensions>(name: Name): Promise<Extensions[Name] | undefined> {
    return ask((answer) => this.client.require(name, answer));
  }
}
