/*
 * Runs sheetFault over names and sizes at its limits and just past them, and compares the reason
 * given.
 */
import { beforeAll, expect, test } from 'vitest';
import { fixSysConfig, type SysConfig } from '@/common/sysConfig';
import type { MemberTexts } from './host';
import { sheetFault } from './sheetFault';

const MB = 1024 * 1024;
/** Each text is its own name. */
const texts = new Proxy({}, { get: (_texts, name) => name }) as MemberTexts;

// The list is read at each call, so it has to be set before the first case.
beforeAll(() => fixSysConfig({ INVALID_FILE_NAME: ['&', '#'] } as unknown as SysConfig));

// With the four characters of .xls, 60 letters make 64, the longest name taken; 61 make 65.
test.each([
  ['list.xls', 10 * MB, undefined],
  ['list.xls', 0, 'isEmpty'],
  ['list.xls', 10 * MB + 1, 'isLarge'],
  [`${'a'.repeat(60)}.xls`, 1, undefined],
  [`${'a'.repeat(61)}.xls`, 1, 'nameIsLong'],
  ['list.XLS', 1, 'isOther'],
  ['xls', 1, 'isOther'],
  ['a#b.xls', 1, 'nameIsRefused'],
  ['.xls', 1, 'nameIsHidden'],
])('%s of %i bytes: %s', (name, size, reason) => {
  expect(sheetFault({ name, size }, texts)?.reason).toBe(reason);
});
