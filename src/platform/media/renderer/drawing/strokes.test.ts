import { expect, test } from 'vitest';
import { comesNear, type Stroke } from './strokes';

const LINE = [0.2, 0.5, 0.8, 0.5];

test.for<[string, number[], Stroke, boolean]>([
  ['across a line, between its points and the own ones', LINE, [[0.5, 0.1], [0.5, 0.9]], true],
  ['along a line', LINE, [[0.4, 0.505], [0.5, 0.505]], true],
  ['in the line of its direction, behind its end', LINE, [[0.85, 0.5], [0.95, 0.5]], false],
  ['past its end', LINE, [[0.9, 0.1], [0.9, 0.9]], false],
  ['over a point', [0.5, 0.5], [[0.4, 0.4], [0.6, 0.6]], true],
  ['that stands still beside a line', LINE, [[0.5, 0.52], [0.5, 0.52]], false],
])('a stroke %s', ([, line, stroke, isNear]) => {
  expect(comesNear(line, stroke, 0.01)).toBe(isNear);
});
