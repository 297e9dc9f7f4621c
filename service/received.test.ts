import { access, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { Received } from './received';
import { openDatabase } from './record/database';

test('large files lie beside the record, and go with their entries', async () => {
  const received = new Received(openDatabase());
  for (let at = 0; at < 21; at++) {
    await writeFile(received.pathOf(`${at}`), `Log ${at}`);
    received.add('log', { at }, `${at}`);
  }
  const [oldest, second] = received.list('log');
  expect([oldest, second]).toMatchObject([{ fields: { at: 1 }, hasFile: true }, { fields: { at: 2 } }]);
  expect(String(received.file(oldest!.entry))).toBe('Log 1');
  await expect(access(received.pathOf('0'))).rejects.toThrow('ENOENT');
  received.close();
});

test('a start takes away what was on its way when the last service was killed, and nothing else', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'orvane-received-'));
  const database = openDatabase();
  const killed = new Received(database, folder);
  for (const name of ['whole', 'part']) await writeFile(killed.pathOf(name), name);
  killed.add('log', {}, 'whole');
  const next = new Received(database, folder);
  expect(await readdir(next.pathOf('.'))).toEqual(['whole']);
  await rm(folder, { recursive: true });
});
