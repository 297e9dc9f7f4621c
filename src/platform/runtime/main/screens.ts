import { setTimeout as delay } from 'node:timers/promises';
import type { Area, Output, Outputs, Size } from 'x11';
import { TAKEN } from './browser';
import { DesktopWindows } from './desktop';
import type { Session } from './devtools';
import { X11Overlay } from './overlay';
import { takePointer } from './pointer';
import { thumbnail } from './thumbnail';
import type { Bounds, Dispose, Overlay, PointerListener, Screens, Surface } from './types';
import { ask, readWords, type X11Session } from './x11Session';

const PICTURE = { width: 320, height: 180 };
/** Milliseconds in which a window draws itself anew. */
const DRAWING = 150;
const WHOLE_PIXMAP = 2;
const ALL_PLANES = 0xffffffff;
/** Windows that are away, and what belongs to the desktop itself. */
const LEFT_OUT = [
  '_NET_WM_STATE_HIDDEN',
  '_NET_WM_STATE_SKIP_TASKBAR',
  '_NET_WM_WINDOW_TYPE_DOCK',
  '_NET_WM_WINDOW_TYPE_DESKTOP',
] as const;

interface Surroundings {
  /** None where the screens are not X11's. */
  session(): Promise<X11Session | undefined>;
  /** None where not even the application's own windows are. */
  windows(): Promise<X11Session | undefined>;
  /** Some page's; none while there is no window. */
  page(): Session | undefined;
  /** The application's own windows, by what the desktop calls them. */
  ownWindows(): Promise<ReadonlyMap<number, number>>;
  /** Of the application's pages. */
  origin(): string;
}

export class ComputerScreens implements Screens {
  constructor(private readonly surroundings: Surroundings) {}

  async listDisplays(): Promise<Surface[]> {
    const screens = (await this.surroundings.page()?.send('Emulation.getScreenInfos'))?.screenInfos ?? [];
    const session = await this.surroundings.session();
    const displays = session ? await findDisplays(session) : [];
    const scale = screens[0]?.devicePixelRatio ?? 1;
    if (displays.length) return displays.map(({ id, name, area }) => surfaceOf(id, name, area, scale));
    return screens.map(({ left: x, top: y, width, height, devicePixelRatio, label }) => ({
      id: 0,
      name: label,
      x,
      y,
      width,
      height,
      scale: devicePixelRatio,
    }));
  }

  async listWindows(): Promise<Surface[]> {
    const session = await this.surroundings.session();
    if (!session) return [];
    const scale = await this.#readScale();
    const own = await this.surroundings.ownWindows();
    const ids = readWords(await session.read(session.root, '_NET_CLIENT_LIST_STACKING')).reverse();
    const windows = ids.map(async (id) => {
      const name = await nameOf(session, id);
      const traits = [...readWords(await session.read(id, '_NET_WM_STATE')), ...readWords(await session.read(id, '_NET_WM_WINDOW_TYPE'))];
      const isLeftOut = LEFT_OUT.some((trait) => traits.includes(session.atom(trait)));
      const area = name && !isLeftOut && (await areaOf(session, id));
      return area ? [{ ...surfaceOf(id, name, area, scale), windowId: own.get(id) }] : [];
    });
    return (await Promise.all(windows)).flat();
  }

  async takePicture({ id }: Surface): Promise<Buffer | undefined> {
    const session = await this.surroundings.session();
    if (!session) return undefined;
    const display = (await findDisplays(session)).find((each) => each.id === id);
    if (display) return pictureOf(session, session.root, display.area);
    const composite = await session.extension('composite');
    // Without this there would be other windows in the picture, where they cover it.
    composite?.RedirectWindow(id, 0);
    await delay(DRAWING);
    const size = await ask<Size>((answer) => session.client.GetGeometry(id, answer));
    const picture = size && (await pictureOf(session, id, { x: 0, y: 0, ...size }));
    composite?.UnredirectWindow(id);
    return picture;
  }

  async offerWindow(id: number): Promise<Dispose | undefined> {
    const session = await this.surroundings.session();
    const name = await session?.read(id, 'WM_NAME');
    if (!session || !name?.length) return undefined;
    // Taskbars read the other name, so nobody sees it.
    session.write(id, 'WM_NAME', 'UTF8_STRING', Buffer.from(TAKEN), 8);
    await nameOf(session, id);
    return () => session.write(id, 'WM_NAME', 'UTF8_STRING', name, 8);
  }

  async hideNotice(): Promise<void> {
    const session = await this.surroundings.windows();
    // In every language it names who captures.
    const notice = session && (await new DesktopWindows(session).find(this.surroundings.origin()));
    if (notice) session.client.UnmapWindow(notice);
  }

  async openOverlay(area: Bounds): Promise<Overlay | undefined> {
    const session = await this.surroundings.session();
    const shape = await session?.extension('shape');
    return session && shape && new X11Overlay(session, shape, area, await this.#readScale());
  }

  async takePointer(area: Bounds, besides: readonly Bounds[], listener: PointerListener): Promise<Dispose | undefined> {
    const session = await this.surroundings.session();
    const shape = await session?.extension('shape');
    return session && shape && takePointer(session, shape, { area, besides, scale: await this.#readScale() }, listener);
  }

  async #readScale(): Promise<number> {
    const screens = await this.surroundings.page()?.send('Emulation.getScreenInfos');
    return screens?.screenInfos[0]?.devicePixelRatio ?? 1;
  }
}

function surfaceOf(id: number, name: string, { x, y, width, height }: Area, scale: number): Surface {
  const [left, top, across, down] = [x, y, width, height].map((length) => Math.round(length / scale)) as [number, number, number, number];
  return { id, name, x: left, y: top, width: across, height: down, scale };
}

async function findDisplays(session: X11Session): Promise<{ id: number; name: string; area: Area }[]> {
  const randr = await session.extension('randr');
  const resources = randr && (await ask<Outputs>((answer) => randr.GetScreenResourcesCurrent(session.root, answer)));
  if (!resources) return [];
  const { outputs, config_timestamp: time } = resources;
  const displays = outputs.map(async (output) => {
    const info = await ask<Output>((answer) => randr.GetOutputInfo(output, time, answer));
    const area = info?.crtc ? await ask<Area>((answer) => randr.GetCrtcInfo(info.crtc, time, answer)) : undefined;
    if (!info || !area) return [];
    // So the browser numbers them, too.
    const id = await ask<number>((answer) => session.client.InternAtom(false, info.name, answer));
    return id ? [{ id, name: info.name, area }] : [];
  });
  return (await Promise.all(displays)).flat();
}

async function nameOf(session: X11Session, id: number): Promise<string> {
  const name = await session.read(id, '_NET_WM_NAME');
  return (name.length ? name : await session.read(id, 'WM_NAME')).toString();
}

async function areaOf({ client, root }: X11Session, id: number): Promise<Area | undefined> {
  const size = await ask<Size>((answer) => client.GetGeometry(id, answer));
  const place = await ask<{ destX: number; destY: number }>((answer) => client.TranslateCoordinates(id, root, 0, 0, answer));
  return size && place && { x: place.destX, y: place.destY, width: size.width, height: size.height };
}

async function pictureOf({ client }: X11Session, drawable: number, { x, y, width, height }: Area): Promise<Buffer | undefined> {
  const image = await ask<{ data: Buffer }>((answer) =>
    client.GetImage(WHOLE_PIXMAP, drawable, x, y, width, height, ALL_PLANES, answer),
  );
  // Four bytes a pixel, as on every desktop of today.
  return image && image.data.length >= 4 * width * height ? thumbnail({ width, height, data: image.data }, PICTURE) : undefined;
}
