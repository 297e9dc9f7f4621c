import { scopedLogger } from '@/framework/common/logger';
import { MESSAGING_FOLDERS } from '../../common/files';
import type { Session } from '../session';

const log = scopedLogger('mtService', 'imsns');

/** Pixels: twice the width in which chats show the widest pictures. */
const SMALL_WIDTH = 720;
const QUALITY = 0.4;

export interface ReadPicture {
  width: number;
  height: number;
  /** Less detail, for the chat; nothing where the picture itself is small, or moves. */
  small?: Blob;
}

/** Fails for what is no picture. */
export async function readPicture(file: Blob): Promise<ReadPicture> {
  const picture = await createImageBitmap(file);
  try {
    const { width, height } = picture;
    if (width <= SMALL_WIDTH || file.type === 'image/gif') return { width, height };
    const canvas = new OffscreenCanvas(SMALL_WIDTH, Math.max(1, Math.round((SMALL_WIDTH * height) / width)));
    canvas.getContext('2d')!.drawImage(picture, 0, 0, canvas.width, canvas.height);
    return { width, height, small: await canvas.convertToBlob({ type: file.type, quality: QUALITY }) };
  } finally {
    picture.close();
  }
}

/** Keeps the smaller copy beside a picture of that name; completes with its path, or nothing where there is none. */
export async function keepSmallCopy({ files }: Pick<Session, 'files'>, name: string, { small }: ReadPicture): Promise<string | undefined> {
  if (!small) return undefined;
  try {
    const [path] = await files.save(MESSAGING_FOLDERS.PICTURES, `small&${name}`, await toBase64(small));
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
