import { expect, test } from 'vitest';
import { withoutExif } from './exif';

const segment = (marker: number, body: Buffer) =>
  Buffer.concat([Buffer.from([0xff, marker, (body.length + 2) >> 8, (body.length + 2) & 0xff]), body]);

/** With the place where it was taken, as a text, and a number that says how to turn it. */
function exif(orientation: number, isLittle: boolean): Buffer {
  const entry = Buffer.alloc(12);
  const directory = Buffer.alloc(2);
  const header = Buffer.alloc(8);
  header.write(isLittle ? 'II*\0' : 'MM\0*', 'latin1');
  for (const [buffer, at, value, size] of [[header, 4, 8, 4], [directory, 0, 1, 2], [entry, 0, 0x0112, 2], [entry, 2, 3, 2], [entry, 4, 1, 4], [entry, 8, orientation, 2]] as const) {
    if (isLittle) buffer.writeUIntLE(value, at, size);
    else buffer.writeUIntBE(value, at, size);
  }
  return segment(0xe1, Buffer.concat([Buffer.from('Exif\0\0'), header, directory, entry, Buffer.from('52.5200 N 13.4050 E')]));
}

const START = Buffer.from([0xff, 0xd8]);
const TABLE = segment(0xdb, Buffer.from('table'));
const SCAN = Buffer.concat([segment(0xda, Buffer.from('scan')), Buffer.from('pixels \xff\xe1 pixels', 'latin1')]);

async function clean(file: Buffer, partSize: number): Promise<Buffer> {
  async function* parts() {
    for (let at = 0; at < file.length; at += partSize) yield file.subarray(at, at + partSize);
  }
  const all: Uint8Array[] = [];
  for await (const part of withoutExif(parts())) all.push(part);
  return Buffer.concat(all);
}

test.each([
  [6, true],
  [8, false],
])('of a photo’s data only its orientation stays (%i, little endian: %s)', async (orientation, isLittle) => {
  const photo = Buffer.concat([START, exif(orientation, isLittle), TABLE, SCAN]);
  for (const partSize of [1, 7, 1000]) {
    const cleaned = await clean(photo, partSize);
    expect(cleaned.includes('52.52')).toBe(false);
    expect(cleaned.subarray(-TABLE.length - SCAN.length).equals(Buffer.concat([TABLE, SCAN]))).toBe(true);
    // What is left is read as any other file's.
    expect((await clean(cleaned, 1000)).equals(cleaned)).toBe(true);
    expect(cleaned.length).toBeGreaterThan(START.length + TABLE.length + SCAN.length);
  }
});

test.each([
  ['upright', Buffer.concat([START, exif(1, true), TABLE, SCAN]), Buffer.concat([START, TABLE, SCAN])],
  ['without such data', Buffer.concat([START, TABLE, SCAN]), Buffer.concat([START, TABLE, SCAN])],
  ['of another kind', Buffer.from('GIF89a and more'), Buffer.from('GIF89a and more')],
  ['cut off', Buffer.concat([START, TABLE.subarray(0, 5)]), Buffer.concat([START, TABLE.subarray(0, 5)])],
])('a picture %s', async (_, photo, expected) => {
  for (const partSize of [1, 1000]) expect((await clean(photo, partSize)).equals(expected)).toBe(true);
});
