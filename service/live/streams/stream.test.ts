import { EventEmitter } from 'node:events';
import type { ServerResponse } from 'node:http';
import { expect, test, vi } from 'vitest';
import type { WebSocket } from 'ws';
import { ON_AIR, PACKET, PACKET_HEAD, type PacketKind } from '@/platform/media/common/streamPackets';
import { FEW_PICTURES, LiveStream } from './stream';

const { PICTURE_HEADER, WHOLE_PICTURE, PICTURE, SOUND_HEADER, SOUND } = PACKET;

/** A sender whose first whole picture has come, and how it sends more. */
function begin(stream: LiveStream) {
  const sender = Object.assign(new EventEmitter(), { send: vi.fn(), pause: vi.fn(), resume: vi.fn(), terminate: vi.fn() });
  stream.receive(sender as unknown as WebSocket);
  const send = (kind: PacketKind, content: string) =>
    sender.emit('message', Buffer.concat([Buffer.from([kind]), Buffer.alloc(PACKET_HEAD - 1), Buffer.from(content)]));
  send(PICTURE_HEADER, 'size');
  send(SOUND_HEADER, 'opus');
  send(WHOLE_PICTURE, 'first');
  return { send, terminate: sender.terminate };
}

/** A viewer, and what is written to it. */
function watch(stream: LiveStream) {
  const written: string[] = [];
  const viewer = Object.assign(new EventEmitter(), { writableLength: 0, write: (tag: Buffer) => written.push(tag.toString('latin1')) });
  stream.serve(viewer as unknown as ServerResponse);
  return { viewer, written };
}

/** What reaches a viewer for whom so many bytes wait already. */
function passThrough(stream: LiveStream, packets: [kind: PacketKind, content: string, waiting?: number][]): string[] {
  const { send } = begin(stream);
  const { viewer, written } = watch(stream);
  written.length = 0;
  for (const [kind, content, waiting = 0] of packets) {
    viewer.writableLength = waiting;
    send(kind, content);
  }
  return packets.map(([, content]) => content).filter((content) => written.some((tag) => tag.includes(content)));
}

test.each([
  { name: 'a camera', mostPictures: FEW_PICTURES, left: ['la', 'le', 'whole', 'after'] },
  { name: 'a shared screen', mostPictures: undefined, left: ['la', 'part', 'le', 'more', 'whole', 'after'] },
])('on a narrow line words go on; of $name come $left', ({ mostPictures, left }) => {
  const stream = new LiveStream(() => undefined, undefined, mostPictures);
  const shown = passThrough(stream, [
    [SOUND, 'la', 60_000],
    [PICTURE, 'part', 60_000],
    [SOUND, 'le', 20_000],
    [PICTURE, 'more', 20_000],
    [SOUND, 'too much', 1_100_000],
    [WHOLE_PICTURE, 'whole', 20_000],
    [PICTURE, 'after', 20_000],
  ]);
  expect(shown).toEqual(left);
});

test('words may come alone for minutes: newcomers get the picture before them, and some of the latest', () => {
  const stream = new LiveStream(() => undefined);
  const { send, terminate } = begin(stream);
  for (let count = 1; count <= 25_000; count++) send(SOUND, `la ${count}`);
  const { written } = watch(stream);
  expect(written.length).toBeLessThan(1010);
  expect(written[3]).toContain('first');
  expect(written.at(-1)).toContain('la 25000');
  expect(terminate).not.toHaveBeenCalled();
});

test('a header that is no header is for nobody', () => {
  const stream = new LiveStream(() => undefined);
  const { send, terminate } = begin(stream);
  const { written } = watch(stream);
  send(PICTURE_HEADER, 'much '.repeat(1000));
  expect(terminate).toHaveBeenCalled();
  expect([...written, ...watch(stream).written].filter((tag) => tag.includes('much'))).toEqual([]);
});

test('a sender hears several times a second how far its words have come, unless it does not read', () => {
  const heard: string[] = [];
  const sender = Object.assign(new EventEmitter(), { bufferedAmount: 0, send: (text: string) => heard.push(text) });
  new LiveStream(() => undefined).receive(sender as unknown as WebSocket);
  const send = (kind: PacketKind, time: number) => {
    const packet = Buffer.alloc(PACKET_HEAD + 1, kind);
    packet.writeUInt32BE(time, 1);
    sender.emit('message', packet);
  };
  for (const kind of [PICTURE_HEADER, SOUND_HEADER, WHOLE_PICTURE]) send(kind, 1000);
  for (let time = 1000; time < 2000; time += 20) {
    sender.bufferedAmount = time < 1500 ? 0 : 10;
    send(SOUND, time);
  }
  expect(heard).toEqual([ON_AIR, '1000', '1200', '1400']);
});
