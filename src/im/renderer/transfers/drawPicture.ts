import { scopedLogger } from '@/framework/common/logger';
import { safeName } from '../../common/fileNames';
import { MESSAGING_FOLDERS } from '../../common/files';
import type { Session } from '../session';

const log = scopedLogger('mtService', 'imsns');

/** More than any camera makes. A small file can claim so many that drawing it ends the window. */
const MOST_PIXELS = 120_000_000;
/** Pixels: twice the size in which chats show the largest pictures. */
const [SMALL_WIDTH, SMALL_HEIGHT] = [720, 20_000];
/** What moves is drawn anew all the time, and anything may move: beyond so many pixels that holds the window up. */
const MOST_MOVING_PIXELS = 4_000_000;
const QUALITY = 0.4;

export interface ReadPicture {
  width: number;
  height: number;
  /** Less detail, for the chat, and still; nothing where the picture itself is small, or moves and isn't too large for that. */
  small?: Blob;
}

/** The picture may be whole, but this window can't draw it. */
export class Undrawable extends Error {}

/** How files of kinds begin that no window draws, whatever their names say: TIFF, and what newer phones take. */
const FOREIGN = /^(?:II\*\0|MM\0\*|[^]{4}ftyp)/;

/** Fails for what is no picture or not all of one, and with `Undrawable` for one that can't be drawn. */
export async function readPicture(file: Blob): Promise<ReadPicture> {
  await checkSize(file);
  const picture = await createImageBitmap(file);
  try {
    const { width, height } = picture;
    const mayMove = width * height <= MOST_MOVING_PIXELS;
    if (mayMove && (width <= SMALL_WIDTH || file.type === 'image/gif')) return { width, height };
    const scale = Math.min(1, SMALL_WIDTH / width, SMALL_HEIGHT / height);
    const canvas = new OffscreenCanvas(Math.max(1, Math.round(scale * width)), Math.max(1, Math.round(scale * height)));
    canvas.getContext('2d')!.drawImage(picture, 0, 0, canvas.width, canvas.height);
    return { width, height, small: await canvas.convertToBlob({ type: file.type, quality: QUALITY }) };
  } finally {
    picture.close();
  }
}

/** Fails as `readPicture` does, but reads no more of it than its size. */
export async function checkSize(file: Blob): Promise<void> {
  const image = new Image();
  image.src = URL.createObjectURL(file);
  try {
    await new Promise((resolve, reject) => {
      image.onload = resolve;
      image.onerror = reject;
    });
    if (image.naturalWidth * image.naturalHeight > MOST_PIXELS) throw new Undrawable('The picture is too large');
  } catch (error) {
    if (error instanceof Undrawable) throw error;
    const start = new Uint8Array(await file.slice(0, 8).arrayBuffer());
    const isForeign = FOREIGN.test(String.fromCharCode(...start));
    throw isForeign ? new Undrawable('The picture is of a kind that is not drawn') : new Error('This is no picture');
  } finally {
    URL.revokeObjectURL(image.src);
  }
}

/** Keeps the smaller copy beside a picture of that name; completes with its path, or nothing where there is none. */
export async function keepSmallCopy({ files }: Pick<Session, 'files'>, name: string, small?: Blob): Promise<string | undefined> {
  if (!small) return undefined;
  try {
    const [path] = await files.save(MESSAGING_FOLDERS.PICTURES, safeName(`small&${name}`), await toBase64(small));
    return path;
  } catch (error) {
    // Chats show the picture itself then.
    log.warn('There is no smaller copy:', error);
    return undefined;
  }
}

async function toBase64(blob: Blob): Promise<string> {
  const bytes = new Uint8Array(await blob.arrayBuffer());
  let text = '';
  // A call takes only so many arguments.
  for (let at = 0; at < bytes.length; at += 0x8000) text += String.fromCharCode(...bytes.subarray(at, at + 0x8000));
  return btoa(text);
}
