import { expect, it } from 'vitest';
import { isPlainName } from './plainName';

it.each([
  ['Quiz', true],
  ['小测验 2.0 &amp; more', true],
  ['.hidden', true],
  ['console', true],
  ['', false],
  ['.', false],
  ['..', false],
  ['a/b', false],
  ['a\\b', false],
  ['C:tool', false],
  ['tool.', false],
  ['tool ', false],
  ['a\0b', false],
  ['con', false],
  ['LPT1.txt', false],
])('%j can name a file: %s', (name, answer) => expect(isPlainName(name)).toBe(answer));
