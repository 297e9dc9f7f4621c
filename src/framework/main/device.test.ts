import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, it } from 'vitest';
import { deviceReader } from './device';

const userData = mkdtempSync(join(tmpdir(), 'orvane-device-'));
afterAll(() => rmSync(userData, { recursive: true, force: true }));

const idOf = async (ids: string[]) => (await deviceReader(userData, async () => ({ ids, model: '' }))()).uuid;

it('takes the first id that is one, else its own, which stays the same', async () => {
  const machine = '0f0e0d0c0b0a09080706050403020100';
  expect(await idOf(['4C4C4544-0033', machine])).toBe('4C4C4544-0033');
  expect(await idOf(['', machine])).toBe(machine);
  expect(await idOf(['00000000-0000-0000-0000-000000000000', 'FFFFFFFF-FFFF', machine])).toBe(machine);
  const own = await idOf([]);
  expect(own).toHaveLength(36);
  expect(await idOf([''])).toBe(own);
});
