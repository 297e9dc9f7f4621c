import { EncodedAudioPacketSource, EncodedPacket, EncodedVideoPacketSource, FilePathTarget, Mp4OutputFormat, Output } from 'mediabunny';
import { PACKET } from '@/platform/media/common/streamPackets';
import { packetsIn } from './packets';

/** Of every recording: a file has one size. */
const SIZE = { codedWidth: 1920, codedHeight: 1080 };
/** Milliseconds from one piece to the next. */
const GAP = 40;
/** Seconds that the last picture and the last sound take. */
const PICTURE_LENGTH = 0.04;
const SOUND_LENGTH = 0.02;

/** Where things stand in a header of H.264: profile and level, and the number of the first parameter sets. */
const PROFILE = 1;
const SETS = 5;

const codecOf = (header: Buffer) => `avc1.${header.toString('hex', PROFILE, PROFILE + 3)}`;

/** The parameter sets of a header as pictures hold them: each behind its length, in four bytes. */
function parameterSets(header: Buffer): Buffer {
  const sets: Buffer[] = [];
  let at = SETS;
  for (const mask of [0x1f, 0xff]) {
    const count = header.readUInt8(at++) & mask;
    for (let index = 0; index < count; index++) {
      const size = header.readUInt16BE(at);
      sets.push(Buffer.from([0, 0, size >> 8, size & 0xff]), header.subarray(at + 2, at + 2 + size));
      at += 2 + size;
    }
  }
  return Buffer.concat(sets);
}

/** Times have to grow, though clocks may go back a little where a sender has come back. */
function growing() {
  let last = -1;
  return (time: number) => (last = Math.max(time, last + 1)) / 1000;
}

/** Joins pieces of a recording to an MP4 file. Answers false when they hold no picture. */
export async function makeVideo(pieces: readonly string[], file: string): Promise<boolean> {
  const output = new Output({ format: new Mp4OutputFormat({ fastStart: false }), target: new FilePathTarget(file) });
  const pictures = new EncodedVideoPacketSource('avc');
  const sounds = new EncodedAudioPacketSource('opus');
  output.addVideoTrack(pictures);
  output.addAudioTrack(sounds);
  await output.start();
  const [pictureTime, soundTime] = [growing(), growing()];
  let first: Buffer | undefined;
  let hasSound = false;
  let start = 0;
  for (const piece of pieces) {
    let header: Buffer | undefined;
    let soundHeader: Buffer | undefined;
    let end = start;
    for await (const { kind, time, data } of packetsIn(piece)) {
      if (kind === PACKET.PICTURE_HEADER) header = Buffer.from(data);
      else if (kind === PACKET.SOUND_HEADER) soundHeader = Buffer.from(data);
      else if (header) {
        end = Math.max(end, start + time);
        if (kind === PACKET.SOUND) {
          if (!soundHeader) continue;
          const packet = new EncodedPacket(data, 'key', soundTime(start + time), SOUND_LENGTH);
          await sounds.add(packet, hasSound ? undefined : { decoderConfig: soundConfig(soundHeader) });
          hasSound = true;
        } else {
          const isWhole = kind === PACKET.WHOLE_PICTURE;
          // The file has the first header; another encoder's pictures bring their own.
          const content = isWhole && first && !first.equals(header) ? Buffer.concat([parameterSets(header), data]) : data;
          const packet = new EncodedPacket(content, isWhole ? 'key' : 'delta', pictureTime(start + time), PICTURE_LENGTH);
          const config = { ...SIZE, codec: codecOf(header), description: header };
          await pictures.add(packet, first ? undefined : { decoderConfig: config });
          first ??= header;
        }
      }
    }
    start = end + GAP;
  }
  if (!first) {
    await output.cancel();
    return false;
  }
  await output.finalize();
  return true;
}

/** The header is that of Opus: the number of channels and the rate stand at fixed places. */
const soundConfig = (header: Buffer) => ({
  codec: 'opus',
  numberOfChannels: header.readUInt8(9),
  sampleRate: header.readUInt32LE(12),
  description: header,
});
