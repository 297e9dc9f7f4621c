import { open, stat } from 'node:fs/promises';

const JPEG = { START: 'ffd8', END: 'ffd9' };
/** Bytes: two segments of a JPEG file, one that says where it was taken, and one more. */
const MOST_LEFT_OUT = 2 * 65_537;

/**
 * How large a plain file is that is what its message names: of `size` bytes, where that is known; 0 for any other. Pictures
 * are sent without what says where they were taken, so that a little of them may be missing.
 */
export async function wholeSize(path: string, size?: number): Promise<number> {
  const { size: found } = await stat(path);
  if (!found || !size || found === size) return found;
  const file = await open(path);
  try {
    const read = async (from: number) => (await file.read(Buffer.alloc(2), 0, 2, from)).buffer.toString('hex');
    const isJpeg = found < size && (await read(0)) === JPEG.START;
    return isJpeg && (size - found <= MOST_LEFT_OUT || (await read(found - 2)) === JPEG.END) ? found : 0;
  } finally {
    await file.close();
  }
}
