import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, it } from 'vitest';
import { claimInstance } from './singleInstance';

const folder = mkdtempSync(join(tmpdir(), 'orvane-instance-'));
afterAll(() => rmSync(folder, { recursive: true }));

it.each([
  ['a folder', 'short'],
  ['a folder with a longer path than sockets may have', 'long'.repeat(40)],
])('in %s it tells a running client of a second start, which takes the place of one that is ending', async (_title, name) => {
  const userData = join(folder, name);
  mkdirSync(userData);
  // What a killed client leaves is no lock.
  writeFileSync(join(userData, 'lock'), '');
  const first = (await claimInstance(userData, []))!;
  const heard: string[][] = [];
  first.onSecondStart((args) => heard.push(args));
  expect(await claimInstance(userData, ['--uninstall'])).toBeNull();
  expect(heard).toEqual([['--uninstall']]);

  first.onSecondStart(() => {
    setImmediate(first.release);
    return false;
  });
  const second = await claimInstance(userData, []);
  expect(second).not.toBeNull();
  // Where only the person may write.
  expect(existsSync(join(userData, 'lock'))).toBe(true);
  second!.release();
});
