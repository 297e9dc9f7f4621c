import { expect, test } from 'vitest';
import { codeToEmotion, emotionCodes } from './emotion';

test.each([
  [`${emotionCodes(1)}a`, [1, 'a']],
  ['[大笑][大笑]', [1, 1]],
  ['[OK] [ok] [？]', [83, ' [ok] ', 35]],
  ['[猪头]', [53]],
  ['[桌子] [[大笑]]', ['[桌子] [', 1, ']']],
  ['<img src="x" onerror="alert(1)">\n<b>', ['<img src="x" onerror="alert(1)">\n<b>']],
  ['', []],
])('%j is made of %j', (text, parts) => {
  expect(codeToEmotion(text).map((part) => (typeof part === 'string' ? part : part.id))).toEqual(parts);
});
