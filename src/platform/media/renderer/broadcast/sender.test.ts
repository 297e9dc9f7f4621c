import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ON_AIR, PACKET } from '../../common/streamPackets';
import { Sender } from './sender';

/** Thousand bits a second. */
const BITRATE = 800;
const STEP = 20;

/** A line to a server which tells each 200 ms what it has got. */
class Line {
  static OPEN = 1;
  static latest: Line;
  readyState = 0;
  bufferedAmount = 0;
  onopen?: () => void;
  onmessage?: (message: { data: string }) => void;

  constructor() {
    Line.latest = this;
  }

  send({ buffer }: Uint8Array): void {
    const packet = new DataView(buffer as ArrayBuffer);
    const time = packet.getUint32(1);
    if (packet.getUint8(0) === PACKET.WHOLE_PICTURE) this.answer(ON_AIR);
    else if (packet.getUint8(0) === PACKET.SOUND && tells && time % 200 === 0) this.answer(String(time));
  }

  answer(data: string): void {
    setTimeout(() => this.onmessage!({ data }), way);
  }
}

/** Milliseconds there and back. */
let way: number;
let tells: boolean;
let time: number;
let sender: Sender;

function begin(): void {
  sender = new Sender('', { begins: () => undefined, onAir: () => undefined, lost: () => undefined });
  vi.advanceTimersByTime(way);
  Line.latest.readyState = Line.OPEN;
  Line.latest.onopen!();
  sender.send(PACKET.WHOLE_PICTURE, 0, new Uint8Array());
}

/** Whether words have been late at any time of these seconds, and at their end. */
function speak(seconds: number): [isEver: boolean, isNow: boolean] {
  let isEver = false;
  for (let passed = 0; passed < seconds * 1000; passed += STEP) {
    sender.send(PACKET.SOUND, (time += STEP), new Uint8Array());
    vi.advanceTimersByTime(STEP);
    isEver ||= sender.isLate(BITRATE);
  }
  return [isEver, sender.isLate(BITRATE)];
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('WebSocket', Line);
  time = 0;
  tells = true;
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test.each([20, 1200])('words are late when they take longer than the way of %s ms there and back', (far) => {
  way = far;
  begin();
  expect(sender.isLate(BITRATE), 'before the first picture has arrived').toBe(true);
  vi.advanceTimersByTime(way);
  expect(speak(5)).toEqual([false, false]);
  way = far + 1500;
  expect(speak(5)).toEqual([true, true]);
  way = far;
  expect(speak(5)).toEqual([true, false]);
});

test('where the server tells nothing, pictures wait for what has not left yet', () => {
  way = 20;
  tells = false;
  begin();
  expect(speak(60)).toEqual([false, false]);
  Line.latest.bufferedAmount = 90_000;
  expect(sender.isLate(BITRATE)).toBe(false);
  Line.latest.bufferedAmount = 110_000;
  expect(sender.isLate(BITRATE)).toBe(true);
});
