import { access, writeFile } from 'node:fs/promises';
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
