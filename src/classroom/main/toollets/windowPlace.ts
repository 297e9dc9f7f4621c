import type { Bounds } from '@/platform/runtime/main';

type Range = readonly [least: number, most: number];

/** As small as browsers make a pop-up. */
const LEAST = 100;

/** The fields that are numbers, as whole pixels within their ranges. */
function limited<Field extends string>(value: unknown, ranges: Record<Field, Range>): Partial<Record<Field, number>> {
  const given = (value ?? {}) as Record<string, unknown>;
  const fields = (Object.entries(ranges) as [Field, Range][])
    .filter(([field]) => Number.isFinite(given[field]))
    .map(([field, [least, most]]) => [field, Math.round(Math.max(least, Math.min(most, given[field] as number)))]);
  return Object.fromEntries(fields) as Partial<Record<Field, number>>;
}

/** What a tool wishes for its window's size, as far as the screen has room. */
export function sizeOn(screen: Bounds, size: unknown): Partial<Pick<Bounds, 'width' | 'height'>> {
  return limited(size, { width: [LEAST, screen.width], height: [LEAST, screen.height] });
}

/** Where a tool wishes its window to be, so that all of it lies on the screen. */
export function positionOn(
  { x, y, width, height }: Bounds,
  position: unknown,
  window: Pick<Bounds, 'width' | 'height'>,
): Partial<Pick<Bounds, 'x' | 'y'>> {
  return limited(position, { x: [x, x + width - window.width], y: [y, y + height - window.height] });
}
