/** Markers of a JPEG file's segments. */
const START = 0xffd8;
const APP1 = 0xe1;
const SCAN = 0xda;

const EXIF = 'Exif\0\0';
const ORIENTATION = 0x0112;
const SHORT = 3;

/**
 * A JPEG picture without what says where and with what it was taken. How to turn it stays: without that it would arrive
 * on its side. Content of any other kind stays as it is.
 */
export async function* withoutExif(content: AsyncIterable<Uint8Array>): AsyncGenerator<Uint8Array> {
  let head: Buffer | undefined = Buffer.alloc(0);
  for await (const part of content) {
    if (!head) {
      yield part;
      continue;
    }
    head = Buffer.concat([head, part]);
    const clean = cleaned(head);
    if (!clean) continue;
    yield* clean;
    head = undefined;
  }
  if (head) yield head;
}

/** The parts of a file's beginning that stay; nothing while the picture itself hasn't begun. */
function cleaned(head: Buffer): Buffer[] | undefined {
  if (head.length < 2) return undefined;
  if (head.readUInt16BE(0) !== START) return [head];
  const parts = [head.subarray(0, 2)];
  let at = 2;
  for (;;) {
    if (head.length < at + 4) return undefined;
    const marker = head[at + 1];
    if (head[at] !== 0xff || marker === SCAN) return [...parts, head.subarray(at)];
    const end = at + 2 + head.readUInt16BE(at + 2);
    if (head.length < end) return undefined;
    parts.push(marker === APP1 ? onlyOrientation(head.subarray(at + 4, end)) : head.subarray(at, end));
    at = end;
  }
}

function onlyOrientation(exif: Buffer): Buffer {
  const orientation = readOrientation(exif);
  if (orientation < 2 || orientation > 8) return Buffer.alloc(0);
  const directory = Buffer.from([0, 1, ORIENTATION >> 8, ORIENTATION & 0xff, 0, SHORT, 0, 0, 0, 1, 0, orientation, 0, 0, 0, 0, 0, 0]);
  const body = Buffer.concat([Buffer.from(`${EXIF}MM\0*\0\0\0\x08`, 'latin1'), directory]);
  const start = Buffer.from([0xff, APP1, 0, body.length + 2]);
  return Buffer.concat([start, body]);
}

/** 0 where there is none. */
function readOrientation(segment: Buffer): number {
  if (segment.toString('latin1', 0, EXIF.length) !== EXIF) return 0;
  const tiff = segment.subarray(EXIF.length);
  const isLittle = tiff.toString('latin1', 0, 2) === 'II';
  const short = (at: number) => (isLittle ? tiff.readUInt16LE(at) : tiff.readUInt16BE(at));
  try {
    const directory = isLittle ? tiff.readUInt32LE(4) : tiff.readUInt32BE(4);
    for (let entry = 0; entry < short(directory); entry++) {
      const at = directory + 2 + 12 * entry;
      if (short(at) === ORIENTATION) return short(at + 8);
    }
  } catch {
    // It leads beyond its own end.
  }
  return 0;
}
