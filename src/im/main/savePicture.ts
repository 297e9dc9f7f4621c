import { copyFile } from 'node:fs/promises';
import { extname } from 'node:path';
import type { AppWindow } from '@/platform/runtime/main';
import type { FileAccess } from './fileAccess';

/** Copies a picture to where the person wants it, under this name with the picture's own ending. */
export async function savePicture(
  access: Pick<FileAccess, 'readable'>,
  window: Pick<AppWindow, 'askForPlace'>,
  path: string,
  name: string,
): Promise<void> {
  const from = await access.readable(path);
  const place = await window.askForPlace(name + extname(from));
  if (place) await copyFile(from, place);
}
