import { expect, it } from 'vitest';
import { placesOn } from './imageViewer';

it.each([
  [
    { x: 0, y: 0, width: 1366, height: 768 },
    { x: 136, y: 76, width: 1092, height: 614 },
    { x: 318, y: 140, width: 729, height: 487 },
    { minWidth: 273, minHeight: 153, maxWidth: 1092, maxHeight: 614 },
  ],
  [
    { x: 1366, y: 24, width: 1920, height: 1080 },
    { x: 1558, y: 132, width: 1536, height: 864 },
    { x: 1961, y: 320, width: 729, height: 487 },
    { minWidth: 384, minHeight: 216, maxWidth: 1536, maxHeight: 864 },
  ],
])('lies well on a screen of %j', (screen, large, small, limits) => {
  expect(placesOn(screen)).toEqual({ large, small, limits });
});
