import { EventEmitter } from 'node:events';
import type { ServerResponse } from 'node:http';
import { expect, test } from 'vitest';
import type { WebSocket } from 'ws';
import { PACKET, PACKET_HEAD, type PacketKind } from '@/platform/media/common/streamPackets';
import { FEW_PICTURES, LiveStream } from './stream';

const { PICTURE_HEADER, WHOLE_PICTURE, PICTURE, SOUND_HEADER, SOUND } = PACKET;

/** What reaches a viewer for whom so many bytes wait already. */
function passThrough(stream: LiveStream, packets: [kind: PacketKind, content: string, waiting?: number][]): string[] {
  const sender = Object.assign(new EventEmitter(), { send: () => undefined });
  stream.receive(sender as unknown as WebSocket);
  const send = (kind: PacketKind, content: string) =>
    sender.emit('message', Buffer.concat([Buffer.from([kind]), Buffer.alloc(PACKET_HEAD - 1), Buffer.from(content)]));
  send(PICTURE_HEADER, 'size');
  send(SOUND_HEADER, 'opus');
  send(WHOLE_PICTURE, 'first');

  const written: string[] = [];
  const viewer = Object.assign(new EventEmitter(), { writableLength: 0, write: (tag: Buffer) => written.push(tag.toString('latin1')) });
  stream.serve(viewer as unknown as ServerResponse);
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
