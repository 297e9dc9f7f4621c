import type { PlacedBounds } from '../common/wire';
import type { Bounds, SizeLimits } from './types';

/** Pixels to either side that no desktop reaches, and a size that no screen has: much larger ones end the browser. */
const FARTHEST = 32_767;
const LARGEST = 8_192;

const LIMITS: Record<keyof Bounds | keyof SizeLimits, readonly [least: number, most: number]> = {
  x: [-FARTHEST, FARTHEST],
  y: [-FARTHEST, FARTHEST],
  width: [1, LARGEST],
  height: [1, LARGEST],
  minWidth: [0, LARGEST],
  minHeight: [0, LARGEST],
  maxWidth: [1, LARGEST],
  maxHeight: [1, LARGEST],
};

type Size = Pick<Bounds, 'width' | 'height'>;

/** The same, with sizes and their limits ending where the screen's part for windows does. */
export function fitted<T extends Partial<Size> & SizeLimits>(given: T, { width, height }: Size): T {
  const room = { width, minWidth: width, maxWidth: width, height, minHeight: height, maxHeight: height };
  const sizes = (Object.keys(room) as (keyof typeof room)[])
    .filter((name) => given[name] !== undefined)
    .map((name) => [name, Math.min(given[name]!, room[name])]);
  return { ...given, ...Object.fromEntries(sizes) } as T;
}

/** Where a window opens: without a place of its own in the middle of the screen. */
export function placeOn(screen: Bounds, wanted: Size & Partial<Bounds>): Bounds {
  const { width, height, x, y } = fitted(wanted, screen);
  return {
    x: x ?? Math.round(screen.x + (screen.width - width) / 2),
    y: y ?? Math.round(screen.y + (screen.height - height) / 2),
    width,
    height,
  };
}

/** Whether a person finds a window: at least a quarter of it is on the screen, as while it is dragged from another one. */
export function isInSight(screen: Bounds, { x, y, width, height }: Bounds): boolean {
  const across = Math.min(x + width, screen.x + screen.width) - Math.max(x, screen.x);
  const down = Math.min(y + height, screen.y + screen.height) - Math.max(y, screen.y);
  return across > 0 && down > 0 && 4 * across * down >= width * height;
}

const EDGES = [
  ['x', 'width', 'minWidth', 'maxWidth'],
  ['y', 'height', 'minHeight', 'maxHeight'],
] as const;

/** What a person may do by dragging the window or its edges: where a limit stops one edge, the opposite one stays too. */
export function dragged(wanted: PlacedBounds, limits: SizeLimits): Partial<Bounds> {
  const bounds: Partial<Bounds> = {};
  for (const [place, size, least, most] of EDGES) {
    const { [place]: start, [size]: length } = wanted;
    if (start !== undefined) bounds[place] = start;
    if (length === undefined) continue;
    bounds[size] = Math.min(Math.max(length, limits[least] ?? 1), limits[most] ?? LARGEST);
    if (start !== undefined) bounds[place] = start + length - bounds[size];
  }
  return bounds;
}

/** Places and sizes may come from a page or a server. What isn't a finite number is refused, what is too large cut. */
export function soundBounds<T extends Partial<Bounds> & SizeLimits>(given: T): T {
  const sound = { ...given };
  for (const name of Object.keys(LIMITS) as (keyof typeof LIMITS)[]) {
    const value = given[name];
    if (value === undefined) continue;
    if (!Number.isFinite(value)) throw new TypeError(`The ${name} of a window must be a number.`);
    const [least, most] = LIMITS[name];
    sound[name] = Math.min(Math.max(Math.round(value), least), most);
  }
  return sound;
}
