import { expect, it } from 'vitest';
import { positionOn, sizeOn } from './windowPlace';

const screen = { x: 1000, y: 20, width: 800, height: 580 };

it.each<[size: unknown, expected: object]>([
  [{ width: 300.4, height: 200 }, { width: 300, height: 200 }],
  [{ width: 1e9, height: -1 }, { width: 800, height: 100 }],
  [{ width: '0);alert(1', height: Number.NaN }, {}],
  [{ width: Infinity, height: [300] }, {}],
  [null, {}],
])('a tool’s window of %j becomes %j', (size, expected) => expect(sizeOn(screen, size)).toEqual(expected));

it.each<[position: unknown, expected: object]>([
  [{ x: 1100, y: 50 }, { x: 1100, y: 50 }],
  [{ x: 1e9, y: 1e9 }, { x: 1500, y: 400 }],
  [{ x: -1e9 }, { x: 1000 }],
  [undefined, {}],
])('at %j it comes to %j', (position, expected) => {
  expect(positionOn(screen, position, { width: 300, height: 200 })).toEqual(expected);
});
