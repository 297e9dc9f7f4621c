import { expect, test } from 'vitest';
import { zoomed, zoomedByWheel } from './zoom';

const steps = (from: number, direction: 1 | -1, count: number) =>
  Array.from({ length: count }).reduce<number>((zoom) => zoomed(zoom, direction), from);

test.each([
  [100, 1, 10, 600],
  [100, 1, 19, 1000],
  [90, 1, 2, 150],
  [1000, -1, 1, 950],
  [100, -1, 1, 90],
  [20, -1, 3, 10],
] as const)('from %i%%, direction %i, %i steps: %i%%', (from, direction, count, expected) => {
  expect(steps(from, direction, count)).toBe(expected);
});

test('the wheel stops where the picture would vanish or burst', () => {
  expect([zoomedByWheel(100, -100), zoomedByWheel(10, 100), zoomedByWheel(995, -100)]).toEqual([110, 10, 995]);
});
