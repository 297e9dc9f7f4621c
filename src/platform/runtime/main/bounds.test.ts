import { expect, test } from 'vitest';
import { dragged, isInSight, placeOn } from './bounds';

test('windows open in the middle of the screen, and no larger than it', () => {
  const laptop = { x: 0, y: 24, width: 910, height: 488 };
  expect(placeOn(laptop, { width: 996, height: 652 })).toEqual(laptop);
  expect(placeOn(laptop, { width: 592, height: 360 })).toEqual({ x: 159, y: 88, width: 592, height: 360 });
  expect(placeOn(laptop, { width: 592, height: 900, x: 5 })).toEqual({ x: 5, y: 24, width: 592, height: 488 });
});

test.each([
  ['a moved window', { x: -40, y: 3 }, { x: -40, y: 3 }],
  ['the right edge', { width: 700 }, { width: 700 }],
  ['the right edge, too far', { width: 100 }, { width: 600 }],
  ['the left edge, too far', { x: 900, width: 100 }, { x: 400, width: 600 }],
  ['the upper left corner, too far', { x: 0, width: 2000, y: 300, height: 200 }, { x: 1000, width: 1000, y: 100, height: 400 }],
])('where a limit stops an edge, the opposite one stays: %s', (_case, wanted, bounds) => {
  expect(dragged(wanted, { minWidth: 600, maxWidth: 1000, minHeight: 400 })).toEqual(bounds);
});

test.each([
  ['half over the edge', { x: 1500, y: 0 }, true],
  ['a strip at the edge', { x: 1900, y: 100 }, false],
  ['past two edges', { x: 2500, y: 1500 }, false],
])('a person finds a window of which enough is on the screen: %s', (_case, corner, expected) => {
  expect(isInSight({ x: 0, y: 0, width: 1920, height: 1080 }, { ...corner, width: 840, height: 600 })).toBe(expected);
});
