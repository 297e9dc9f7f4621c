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
