import { mkdir, mkdtemp, readdir, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi, type Mock } from 'vitest';
import type { MessagingFiles } from '../common/files';
import { FileAccess } from './fileAccess';
import { messagingFiles } from './files';

let folder: string;
let files: MessagingFiles;
let desktop: { openFile: Mock; showInFolder: Mock };
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'files-'));
  desktop = { openFile: vi.fn(), showInFolder: vi.fn() };
  const window = () => ({ findPicked: async () => [join(folder, 'picked.pdf'), ''], askForPlace: async () => undefined });
  files = messagingFiles({ access: new FileAccess(folder), desktop, window });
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
  const long = await files.save('ReceiveFile', `${'长'.repeat(190)}.pdf`, '');
  expect(long).toMatch(/长{78}\.pdf$/);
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

test('only messaging’s files and picked ones are opened, while they are there', async () => {
  const picked = join(folder, 'picked.pdf');
  await writeFile(picked, 'picked');
  expect(await files.open(picked)).toBe(false);
  expect(await files.pick('shown')).toEqual([picked, '']);
  expect(await files.open(picked)).toBe(true);
  expect(await files.open(join(folder, 'state.json'))).toBe(false);
  await rm(picked);
  expect([await files.open(picked), await files.isThere(picked)]).toEqual([false, false]);
  expect(desktop.openFile.mock.calls).toEqual([[picked]]);
  await files.showInFolder(picked);
  expect(desktop.showInFolder).toHaveBeenCalledWith(join(folder, 'ReceiveFile'));
});
