import { createReadStream } from 'node:fs';
import type { PacketKind } from '@/platform/media/common/streamPackets';

/** `time`: milliseconds since the piece began. */
export interface StoredPacket {
  kind: PacketKind;
  time: number;
  data: Buffer;
}

/** Bytes of a header: newcomers get it, and a video may need it for each whole picture. */
export const LONGEST_HEADER = 1000;

/** Size of the data, kind, time. */
const HEAD = 4 + 1 + 4;
/** Bytes that are read at once. */
const PART = 1 << 20;

export function storedForm({ kind, time, data }: StoredPacket): Buffer {
  const head = Buffer.alloc(HEAD);
  head.writeUInt32BE(data.length, 0);
  head.writeUInt8(kind, 4);
  head.writeUInt32BE(time, 5);
  return Buffer.concat([head, data]);
}

/** A last packet that isn't whole, because the service was killed, is left out. */
export async function* packetsIn(file: string): AsyncGenerator<StoredPacket> {
  let rest = Buffer.alloc(0);
  for await (const part of createReadStream(file, { highWaterMark: PART })) {
    rest = Buffer.concat([rest, part as Buffer]);
    while (rest.length >= HEAD) {
      const end = HEAD + rest.readUInt32BE(0);
      if (rest.length < end) break;
      yield { kind: rest.readUInt8(4) as PacketKind, time: rest.readUInt32BE(5), data: rest.subarray(HEAD, end) };
      rest = rest.subarray(end);
    }
  }
}
