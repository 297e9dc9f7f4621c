import { chmod, chown, lchown, mkdir, mkdtemp, rm, stat, symlink } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { closeFolder } from './closeFolder';

const isRoot = process.getuid?.() === 0;
const NOBODY = 65534;

let parent: string;
beforeEach(async () => void (parent = await mkdtemp(join(tmpdir(), 'orvane-folder-'))));
afterEach(() => rm(parent, { recursive: true }));

it.skipIf(process.platform === 'win32')('takes away others’ rights, to a new folder and to one that is there', async () => {
  const [older, newer] = [join(parent, 'older'), join(parent, 'a/newer')];
  await mkdir(older);
  await chmod(older, 0o755);
  for (const folder of [older, newer]) {
    closeFolder(folder);
    expect((await stat(folder)).mode & 0o777).toBe(0o700);
  }
});

it.runIf(isRoot)('refuses what another user has made, and a link of theirs to one’s own folder', async () => {
  const [theirs, link] = [join(parent, 'theirs'), join(parent, 'link')];
  await mkdir(theirs);
  await chown(theirs, NOBODY, NOBODY);
  await symlink(await mkdtemp(join(parent, 'mine-')), link);
  closeFolder(link);
  await lchown(link, NOBODY, NOBODY);
  for (const path of [theirs, link, `${link}/`]) expect(() => closeFolder(path)).toThrow('belongs to another user');
});

it.skipIf(isRoot || process.platform === 'win32')('refuses what belongs to the system', () => {
  expect(() => closeFolder('/')).toThrow('belongs to another user');
});
