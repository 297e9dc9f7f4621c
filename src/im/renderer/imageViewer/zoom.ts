/** Percent. */
export const ZOOM = { LEAST: 10, MOST: 1000 } as const;

const LEAST_BY_WHEEL = 6;

/** The next step up or down: of 10 below the picture's own size, of 50 above it. */
export function zoomed(zoom: number, direction: 1 | -1): number {
  const step = direction > 0 ? (zoom < 100 ? 10 : 50) : zoom > 100 ? 50 : 10;
  return Math.min(ZOOM.MOST, Math.max(ZOOM.LEAST, zoom + direction * step));
}

/** `delta` is the wheel event's `deltaY`: 100 for one notch, which changes ten percent. */
export function zoomedByWheel(zoom: number, delta: number): number {
  const next = zoom - delta / 10;
  return next >= LEAST_BY_WHEEL && next <= ZOOM.MOST ? next : zoom;
}
