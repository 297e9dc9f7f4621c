import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { ALL_FORMATS, EncodedPacketSink, FilePathSource, Input } from 'mediabunny';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { PLAYBACK_STATUS } from '@/classroom/common/records';
import { PACKET } from '@/platform/media/common/streamPackets';
import type { School } from '../../classroom/school';
import { RecordedLessons } from '.';
import { storedForm, type StoredPacket } from './packets';
import { partOf } from './serve';
import { makeVideo } from './video';

/** What encoders begin with: of one for 1920 × 1080, and of the same with other parameters. */
const HEADER = Buffer.from('0142c028ffe100146742c0288c8d403c0113f2cdc0434041e1108d4001000468ce3c80', 'hex');
const OTHER = Buffer.from('0142c028ffe100146742c0288c8d403c0113f2cdc0434041e1108d4001000468ce3c81', 'hex');
const OPUS = Buffer.from('4f707573486561640102380180bb00000000000000', 'hex').subarray(0, 19);

let folder: string;
beforeEach(async () => void (folder = await mkdtemp(join(tmpdir(), 'recordings-'))));
afterEach(() => rm(folder, { recursive: true }));

const packet = (kind: StoredPacket['kind'], time: number, data: string | Buffer = 'data') => ({ kind, time, data: Buffer.from(data) });

async function pieces(...contents: StoredPacket[][]): Promise<string[]> {
  const files = contents.map((_, index) => join(folder, String(index)));
  await Promise.all(files.map((file, index) => writeFile(file, Buffer.concat(contents[index]!.map(storedForm)))));
  return files;
}

/** By track: when each packet is played, in milliseconds, with what it holds. */
async function read(file: string): Promise<Record<string, [time: number, data: Buffer][]>> {
  const found: Record<string, [number, Buffer][]> = {};
  using input = new Input({ source: new FilePathSource(file), formats: ALL_FORMATS });
  for (const track of await input.getTracks()) {
    found[track.type] = [];
    for await (const { timestamp, data } of new EncodedPacketSink(track).packets()) {
      found[track.type]!.push([Math.round(timestamp * 1000), Buffer.from(data)]);
    }
  }
  return found;
}

/** An empty sound as "-". */
const text = (found: [number, Buffer][] = []) => found.map(([time, data]) => `${time} ${data.length > 1 ? data : '-'}`);

test('pieces follow each other in one video, each with its encoder\'s parameters', async () => {
  const files = await pieces(
    [
      packet(PACKET.PICTURE_HEADER, 0, HEADER),
      packet(PACKET.SOUND_HEADER, 0, OPUS),
      packet(PACKET.WHOLE_PICTURE, 0, 'whole'),
      packet(PACKET.SOUND, 10, 'la'),
      packet(PACKET.PICTURE, 100, 'part'),
      packet(PACKET.SOUND, 5, 'late'),
    ],
    [
      packet(PACKET.PICTURE_HEADER, 0, OTHER),
      packet(PACKET.SOUND_HEADER, 0, OPUS),
      packet(PACKET.WHOLE_PICTURE, 0, 'again'),
      packet(PACKET.SOUND, 20, 'li'),
    ],
  );
  // The service was killed while it wrote.
  await writeFile(files[1]!, Buffer.from([0, 0, 0, 9, 1]), { flag: 'a' });
  const file = join(folder, 'lesson.mp4');
  expect(await makeVideo(files, file)).toBe(true);
  const { video, audio } = await read(file);
  expect(text(audio)).toEqual(['0 -', '20 la', '40 late', '60 -', '80 -', '100 -', '120 -', '140 -', '160 li']);
  expect(text(video).slice(0, 2)).toEqual(['0 whole', '100 part']);
  const sets = Buffer.concat([Buffer.from([0, 0, 0, 20]), OTHER.subarray(8, 28), Buffer.from([0, 0, 0, 4]), OTHER.subarray(31)]);
  expect(video![2]).toEqual([140, Buffer.concat([sets, Buffer.from('again')])]);
});

test('a rest, wrong clocks and large headers make no video larger, and lose nothing beside them', async () => {
  const HOURS = 10 * 3_600_000;
  const [piece] = await pieces([
    packet(PACKET.PICTURE_HEADER, 0, HEADER),
    packet(PACKET.WHOLE_PICTURE, 0, 'whole'),
    packet(PACKET.PICTURE_HEADER, 0, Buffer.alloc(3_900_000)),
    packet(PACKET.SOUND, HOURS, 'la'),
    packet(PACKET.WHOLE_PICTURE, HOURS + 20, 'rested'),
    packet(PACKET.PICTURE, 0xffffffff, 'never'),
    packet(PACKET.SOUND, 0xffffffff, 'li'),
  ]);
  const file = join(folder, 'lesson.mp4');
  expect(await makeVideo([piece!], file)).toBe(true);
  const { video, audio } = await read(file);
  expect(text(video)).toEqual(['0 whole', '60 rested', '100 never']);
  expect(text(audio)).toEqual(['0 -', '20 -', '40 la', '60 -', '80 -', '100 li']);
});

test('without a picture there is no video', async () => {
  expect(await makeVideo(await pieces([packet(PACKET.SOUND_HEADER, 0, OPUS)], []), join(folder, 'lesson.mp4'))).toBe(false);
});

test('where no program can be started, as after an update of Node.js, the next service makes the video', async () => {
  const told = vi.spyOn(console, 'error').mockReturnValue();
  const recording = { lessonId: '1', fileId: 'one', status: PLAYBACK_STATUS.IN_THE_MAKING };
  const recordings = { all: [recording], of: () => recording, begin: () => recording, setStatus: vi.fn() };
  const lessons = new RecordedLessons({ recordings } as unknown as School, folder);
  const { execPath } = process;
  process.execPath = '/removed/by/an/update';
  lessons.record('1').close();
  lessons.finish('1');
  await vi.waitFor(() => expect(told).toHaveBeenCalledWith(expect.objectContaining({ code: 'ENOENT' })));
  process.execPath = execPath;
  await lessons.stop();
  expect(recordings.setStatus.mock.lastCall).toEqual(['1', PLAYBACK_STATUS.IN_THE_MAKING]);
  expect(await readdir(join(folder, 'recordings', 'one'))).toHaveLength(1);
});

test.each([
  [undefined, { start: 0, end: 99 }],
  ['bytes=0-', { start: 0, end: 99 }],
  ['bytes=10-19', { start: 10, end: 19 }],
  ['bytes=90-200', { start: 90, end: 99 }],
  ['bytes=-10', { start: 90, end: 99 }],
  ['bytes=100-', undefined],
])('a player that asks for %s gets that part', (range, part) => expect(partOf(range, 100)).toEqual(part));
