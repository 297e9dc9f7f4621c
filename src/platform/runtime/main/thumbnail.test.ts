import { expect, it } from 'vitest';
import { thumbnail } from './thumbnail';

const RED = [0, 0, 255, 0];
const BLACK = [0, 0, 0, 0];

/** Width, height and the colours of the first line, red first. */
function read(file: Buffer): unknown[] {
  const [width, height] = [file.readInt32LE(18), -file.readInt32LE(22)];
  const start = file.readUInt32LE(10);
  return [width, height, Array.from({ length: width }, (_, x) => [...file.subarray(start + 3 * x, start + 3 * x + 3)].reverse())];
}

it.each([
  ['as it is where it fits', { width: 4, height: 4 }, [2, 2, [[255, 0, 0], [0, 0, 0]]]],
  ['with the colours of what lies together', { width: 1, height: 4 }, [1, 1, [[127, 0, 0]]]],
])('makes a small picture, %s', (_how, most, expected) => {
  const data = Buffer.from([RED, BLACK, RED, BLACK].flat());
  expect(read(thumbnail({ width: 2, height: 2, data }, most))).toEqual(expected);
});
