import { expect, test } from 'vitest';
import type { ChatMessage } from '../store';
import { linesOf } from './lines';

const noon = new Date(2020, 0, 1, 12).getTime();
const message = (minute: number, send_msg_status = 2) =>
  ({ msg_id: String(minute), msg_date: noon + minute * 60_000, send_msg_status }) as ChatMessage;
const shown = (messages: ChatMessage[], timed: WeakSet<ChatMessage>) =>
  linesOf(messages, timed).map((line) => line.message.msg_id + (line.time && ' timed'));

test('times stand five minutes apart and stay where they are when older messages come', () => {
  const timed = new WeakSet<ChatMessage>();
  const newer = [0, 3, 6, 12].map((minute) => message(minute));
  expect(shown(newer, timed)).toEqual(['0 timed', '3', '6 timed', '12 timed']);
  const older = [-8, -7, -4, -2].map((minute) => message(minute));
  expect(shown([...older, ...newer], timed)).toEqual(['-8 timed', '-7', '-4', '-2', '0 timed', '3', '6 timed', '12 timed']);
});

test('the standing tips come first, each once, wherever they are stored', () => {
  const messages = [message(0), message(1, 12), message(2, 11), message(3), message(4, 11)];
  expect(shown(messages, new WeakSet()).map((line) => line[0])).toEqual(['2', '1', '0', '3']);
});

test('a tip that comes in front of the first message takes over its time, however late it comes', () => {
  const timed = new WeakSet<ChatMessage>();
  const first = message(0);
  expect(shown([first], timed)).toEqual(['0 timed']);
  expect(shown([first, { ...message(0, 12), msg_id: 'tip' }], timed)).toEqual(['tip timed', '0']);
  const late = linesOf([first, message(90, 12)], timed);
  expect(late.map(({ time }) => time)).toEqual([expect.stringMatching(/12:00$/), '']);
});
