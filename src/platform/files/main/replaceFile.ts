import { open, rename, rm } from 'node:fs/promises';
import { join, parse } from 'node:path';

/**
 * Writes a file aside and renames it, so that its readers find the old content or the new one and never a part, even
 * after a power cut. The owner alone may read it where `mode` says so.
 */
export async function replaceFile(path: string, content: string | Uint8Array, mode = 0o666): Promise<void> {
  const aside = `${path}.new`;
  // A leftover of an earlier run would keep its own mode.
  await rm(aside, { force: true });
  const file = await open(aside, 'wx', mode);
  try {
    await file.writeFile(content);
    await file.datasync();
  } finally {
    await file.close();
  }
  await rename(aside, path);
}

/** The name under which a damaged file is kept: the old one with the time in it. */
export function brokenName(path: string): string {
  const { dir, name, ext } = parse(path);
  return join(dir, `${name}.broken-${Date.now()}${ext}`);
}
