import type { Extensions, WindowEvent } from 'x11';
import type { Bounds, Dispose, PointerListener } from './types';
import type { X11Session } from './x11Session';

const POINTER = 2;
const SET = 0;
/** A window that takes the pointer and can't be seen. */
const INPUT_ONLY = 2;
/** Presses, releases, and moves with the first button held. */
const EVENTS = 0x4 | 0x8 | 0x100;

const ACTIONS: Record<string, Parameters<PointerListener>[0]> = { ButtonPress: 'press', MotionNotify: 'move', ButtonRelease: 'release' };

interface Place {
  area: Bounds;
  besides: readonly Bounds[];
  scale: number;
}

/** Lays an invisible window over the area, which has holes where the pointer works as usual. */
export function takePointer({ client, root }: X11Session, shape: Extensions['shape'], place: Place, listener: PointerListener): Dispose {
  const { area, besides, scale } = place;
  const scaled = (length: number) => Math.round(length * scale);
  const window = client.AllocID();
  client.CreateWindow(window, root, scaled(area.x), scaled(area.y), scaled(area.width), scaled(area.height), 0, 0, INPUT_ONLY, 0, {
    overrideRedirect: 1,
    eventMask: EVENTS,
  });
  const parts = besides.reduce(cut, [area]);
  const rectangles = parts.map(({ x, y, width, height }) => [x - area.x, y - area.y, width, height].map(scaled));
  shape.Rectangles(SET, POINTER, window, 0, 0, rectangles);
  const hear = ({ wid, name, keycode, x, y }: WindowEvent) => {
    const action = ACTIONS[name];
    const isOther = action !== 'move' && keycode !== 1;
    if (wid === window && action && !isOther) listener(action, x / scale, y / scale);
  };
  client.on('event', hear);
  client.MapWindow(window);
  return () => {
    client.off('event', hear);
    client.DestroyWindow(window);
  };
}

/** What is left of these places without the hole. */
function cut(places: readonly Bounds[], hole: Bounds): Bounds[] {
  return places.flatMap((place) => {
    const [left, top] = [Math.max(place.x, hole.x), Math.max(place.y, hole.y)];
    const right = Math.min(place.x + place.width, hole.x + hole.width);
    const bottom = Math.min(place.y + place.height, hole.y + hole.height);
    if (left >= right || top >= bottom) return [place];
    const [end, foot] = [place.x + place.width, place.y + place.height];
    return [
      { ...place, height: top - place.y },
      { ...place, y: bottom, height: foot - bottom },
      { x: place.x, y: top, width: left - place.x, height: bottom - top },
      { x: right, y: top, width: end - right, height: bottom - top },
    ].filter(({ width, height }) => width > 0 && height > 0);
  });
}
