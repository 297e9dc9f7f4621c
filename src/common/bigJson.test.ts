import { expect, test } from 'vitest';
import { parseBigJson } from './bigJson';

test('only integers that a number can not hold become text', () => {
  const json = String.raw`{"id":9007199254740993,"list":[-9007199254740993,9007199254740991,1.2345678901234567,1e30],"text":"\\\":9007199254740993 "}`;
  expect(parseBigJson(json)).toEqual({
    id: '9007199254740993',
    list: ['-9007199254740993', 9007199254740991, 1.2345678901234567, 1e30],
    text: String.raw`\":9007199254740993 `,
  });
  expect(() => parseBigJson('90071992547409930 x')).toThrow(SyntaxError);
});
