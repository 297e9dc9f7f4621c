import { expect, test } from 'vitest';
import { keptApart } from './placeholders';

test.for([
  ['@Omar', 'hello', '|@Omar'],
  ['@Omar', 'مرحبا', '\u200f|\u2068@Omar\u2069'],
  ['@عمر', 'مرحبا', '|@عمر'],
  ['@עומר', 'see you, 明天', '\u200e|\u2068@עומר\u2069'],
  ['@Omar', '!', '|@Omar'],
])('%s is kept apart only in a text that runs the other way: "%s"', ([name, text, kept]) => {
  const { mark, names } = keptApart([name!], text!);
  expect(`${mark}|${names.join()}`).toBe(kept);
  expect(keptApart([], `${name} ${text}`)).toEqual({ names: [], mark: '' });
});
