import { chmodSync, lstatSync, mkdirSync, statSync } from 'node:fs';
import { resolve } from 'node:path';

/**
 * Makes the folder where it is missing, and takes away everybody else's rights to it. Fails where it belongs to another
 * user, who may have put anything there for us to find, or a link to it does, which they could turn elsewhere later.
 */
export function closeFolder(folder: string): void {
  const path = resolve(folder);
  mkdirSync(path, { recursive: true, mode: 0o700 });
  const me = process.getuid?.();
  if (me === undefined) return;
  const { uid, mode } = statSync(path);
  if (uid !== me || lstatSync(path).uid !== me) {
    throw Object.assign(new Error(`the folder ${path} belongs to another user`), { code: 'EFOREIGN' });
  }
  if (mode & 0o077) chmodSync(path, mode & 0o700);
}
