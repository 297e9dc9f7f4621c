import { expect, test } from 'vitest';
import { codeToEmotion, drawnEmotions, emotionCodes, plainEmotions } from './emotion';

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

test.each([
  ['a'.repeat(5000), 1, 'a'.repeat(5000)],
  ['a'.repeat(5001), 2, '…'],
  [`${'a'.repeat(4999)}👍a`, 2, '…'],
  [`${'a'.repeat(4990)}[大笑][大笑][大笑]`, 4, '…'],
  [emotionCodes(2).repeat(300), 300, 2],
  [emotionCodes(2).repeat(301), 301, '…'],
  [`${'👍'.repeat(85_000)}a`, 301, '…'],
])('of a text without end the beginning is drawn (%#)', (text, length, last) => {
  const parts = ids(drawnEmotions(text));
  expect([parts.length, parts.at(-1)]).toEqual([length, last]);
  expect(parts.join('')).not.toMatch(/\[|[\ud800-\udbff]…/);
});

test("a desktop's notice has the characters of emoji, and of a text without end the beginning", () => {
  expect(plainEmotions(`${emotionCodes(51)} a`)).toBe('👍 a');
  expect(plainEmotions('a'.repeat(1_000_000))).toBe(`${'a'.repeat(500)}…`);
});
