import { EncodedAudioPacketSource, EncodedPacket, EncodedVideoPacketSource, FilePathTarget, Mp4OutputFormat, Output } from 'mediabunny';
import { PACKET } from '@/platform/media/common/streamPackets';
import { LONGEST_HEADER, packetsIn } from './packets';

/** Of every recording: a file has one size. */
const SIZE = { codedWidth: 1920, codedHeight: 1080 };
/** Two channels of 48,000 hertz, as the header of Opus says it. Sounds of other kinds are played, too. */
const SOUND = {
  codec: 'opus',
  numberOfChannels: 2,
  sampleRate: 48_000,
  description: Buffer.from('4f707573486561640102380180bb0000000000', 'hex'),
};
/** A sound of which nothing has arrived. */
const NO_SOUND = Buffer.of(0xfc);

/** Milliseconds that the last picture takes, and each sound. */
const PICTURE_LENGTH = 40;
const SOUND_LENGTH = 20;
/** Milliseconds from one piece to the next, or over a rest. */
const GAP = 40;
/** Milliseconds without anything, after a sleep of the computer for one, that are a rest: nobody wants to watch them. */
const LONGEST_PAUSE = 10_000;
/** Milliseconds by which sounds may be written down later than the pictures beside them. What waits for them is in memory. */
const LONGEST_DELAY = 20_000;
/** Milliseconds of words without any picture. What waits for the next one is in memory, too, and takes longer the more it is. */
const LONGEST_ALONE = 3_600_000;
/** Milliseconds by which the video may play a sound too late: clocks go back a little where a sender has come back. */
const MOST_LATE = 60;
/** Bytes of pictures that there can be in a millisecond. */
const DENSEST = 10_000;
/** Pictures and sounds of a video, which are counted in memory: more than seven hours have. The rest is left out. */
const MOST_PACKETS = 2_000_000;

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

/** Joins pieces of a recording to an MP4 file. Answers false when they hold no picture. */
export async function makeVideo(pieces: readonly string[], file: string): Promise<boolean> {
  const output = new Output({ format: new Mp4OutputFormat({ fastStart: false }), target: new FilePathTarget(file) });
  const pictures = new EncodedVideoPacketSource('avc');
  const sounds = new EncodedAudioPacketSource('opus');
  output.addVideoTrack(pictures);
  output.addAudioTrack(sounds);
  await output.start();
  let first: Buffer | undefined;
  let pictureCount = 0;
  /** When the next picture can come, and the next sound has to. */
  let pictureEnd = 0;
  let soundEnd = 0;
  let end = -GAP;

  async function play(sound: Buffer): Promise<void> {
    const packet = new EncodedPacket(sound, 'key', soundEnd / 1000, SOUND_LENGTH / 1000);
    await sounds.add(packet, soundEnd ? undefined : { decoderConfig: SOUND });
    soundEnd += SOUND_LENGTH;
  }
  /** Players play one sound after the other, whatever their times: empty ones keep the places of those that are missing. */
  async function keepPlaces(time: number): Promise<void> {
    while (time - soundEnd >= SOUND_LENGTH / 2) await play(NO_SOUND);
  }

  for (const piece of pieces) {
    let header: Buffer | undefined;
    let start = end + GAP;
    for await (const { kind, time, data } of packetsIn(piece)) {
      if (pictureCount + soundEnd / SOUND_LENGTH > MOST_PACKETS) break;
      if (kind === PACKET.PICTURE_HEADER && data.length <= LONGEST_HEADER) header = Buffer.from(data);
      if (!header || kind === PACKET.PICTURE_HEADER || kind === PACKET.SOUND_HEADER) continue;
      if (kind === PACKET.SOUND && end - pictureEnd > LONGEST_ALONE) continue;
      if (start + time > end + LONGEST_PAUSE) start = end + GAP - time;
      const now = start + time;
      end = Math.max(end, now);
      if (kind === PACKET.SOUND) {
        await keepPlaces(now);
        if (soundEnd - now < MOST_LATE) await play(data);
        continue;
      }
      await keepPlaces(now - LONGEST_DELAY);
      const isWhole = kind === PACKET.WHOLE_PICTURE;
      // The file has the first header; another encoder's pictures bring their own.
      const content = isWhole && first && !first.equals(header) ? Buffer.concat([parameterSets(header), data]) : data;
      // Times have to grow, though clocks may go back a little where a sender has come back.
      const shown = Math.max(now, pictureEnd);
      pictureEnd = shown + 1 + content.length / DENSEST;
      const packet = new EncodedPacket(content, isWhole ? 'key' : 'delta', shown / 1000, PICTURE_LENGTH / 1000);
      await pictures.add(packet, first ? undefined : { decoderConfig: { ...SIZE, codec: codecOf(header), description: header } });
      first ??= header;
      pictureCount++;
    }
  }
  if (!first) {
    await output.cancel();
    return false;
  }
  await keepPlaces(end);
  await output.finalize();
  return true;
}
