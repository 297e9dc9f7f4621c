import { expect, test } from 'vitest';
import { codeToEmotion, drawnEmotions, emotionCodes } from './emotion';

const ids = (parts: ReturnType<typeof codeToEmotion>) => parts.map((part) => (typeof part === 'string' ? part : part.id));

test.each([
  [`${emotionCodes(1)}a`, [1, 'a']],
  ['[大笑][大笑]', [1, 1]],
  ['[OK] [ok] [？]', [83, ' [ok] ', 35]],
  ['[猪头]', [53]],
  ['[桌子] [[大笑]]', ['[桌子] [', 1, ']']],
  ['<img src="x" onerror="alert(1)">\n<b>', ['<img src="x" onerror="alert(1)">\n<b>']],
  ['', []],
])('%j is made of %j', (text, parts) => {
  expect(ids(codeToEmotion(text))).toEqual(parts);
});

test('typed emoji are drawn, but for those that only look like ours in part', () => {
  expect(ids(drawnEmotions('👍[大笑]😮‍💨 ❤️😵'))).toEqual([51, 1, 19, ' ', 61, 38]);
  expect(ids(drawnEmotions('👍🏽 👨‍👦 🦊 1'))).toEqual(['👍🏽 👨‍👦 🦊 1']);
});
