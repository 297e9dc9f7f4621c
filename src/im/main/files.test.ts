import { mkdir, mkdtemp, readdir, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { MessagingFiles } from '../common/files';
import { messagingFiles } from './files';

let folder: string;
let files: MessagingFiles;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'files-'));
  files = messagingFiles(folder);
  await files.createFolders();
  await writeFile(join(folder, 'state.json'), 'mine');
});
afterEach(() => rm(folder, { recursive: true }));

test('files of the same name stand side by side', async () => {
  const save = (text: string) => files.save('ReceiveFile', 'a.pdf', Buffer.from(text).toString('base64'));
  const paths = [await save('one'), await save('two'), await save('three')];
  expect((await readdir(join(folder, 'ReceiveFile'))).sort()).toEqual(['a(1).pdf', 'a(2).pdf', 'a.pdf']);
  expect(Buffer.from((await files.read(paths[1]!))!, 'base64').toString()).toBe('two');
  await files.remove(paths[1]!);
  expect(await files.read(paths[1]!)).toBeNull();
});

test('nothing outside the messaging folders can be reached', async () => {
  await mkdir(join(folder, 'other'));
  await symlink(join(folder, 'other'), join(folder, 'ReceiveFile', 'link'));
  await writeFile(join(folder, 'other', 'a.pdf'), 'other');
  const paths = ['state.json', 'ReceiveFile/../state.json', 'other/a.pdf', 'ReceiveFile/link/a.pdf'];
  for (const path of paths) {
    await expect(files.read(join(folder, path)), path).rejects.toThrow('none of the messaging folders');
    await expect(files.remove(join(folder, path)), path).rejects.toThrow('none of the messaging folders');
  }
  for (const name of ['../a.pdf', '..\\a.pdf', 'a.exe']) await expect(files.save('ReceiveFile', name, ''), name).rejects.toThrow('name');
  await expect(files.save('..' as never, 'a.pdf', '')).rejects.toThrow('folder');
});
