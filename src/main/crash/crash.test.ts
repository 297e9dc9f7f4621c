import { mkdtempSync, rmSync, truncateSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { findDump, offered } from './dumps';
import { withoutContent } from './minidump';

describe('the dump that is offered', () => {
  let folder: string;
  beforeEach(() => void (folder = mkdtempSync(join(tmpdir(), 'orvane-crash-'))));
  afterEach(() => rmSync(folder, { recursive: true }));

  it.each([
    ['a dump beside the browser’s notes', { 'a.meta': 32, 'a.dmp': 100 }, 'a.dmp'],
    ['one of 3 MB', { 'a.dmp': 3 * 1024 * 1024 }, ''],
    ['an empty one', { 'a.dmp': 0 }, ''],
    ['another file', { 'a.txt': 100 }, ''],
    ['nothing', {}, ''],
  ])('%s', async (_title, files: Record<string, number>, name) => {
    for (const [file, size] of Object.entries(files)) {
      writeFileSync(join(folder, file), '');
      truncateSync(join(folder, file), size);
    }
    expect(offered(await findDump(folder, 0)).path).toBe(name && join(folder, name));
  });

  it('is none that an earlier crash has left', async () => {
    writeFileSync(join(folder, 'a.dmp'), 'MDMP');
    // Its content may be older; what counts is when it came.
    utimesSync(join(folder, 'a.dmp'), 0, 0);
    expect(await findDump(folder, Date.now() - 60_000)).toMatchObject({ name: 'a.dmp' });
    expect(await findDump(folder, Date.now() + 60_000)).toBeUndefined();
  });
});

describe('a dump that is sent', () => {
  const MODULE = 0x7f00_0000_0000;
  const STACK = 0x7fff_0000_0003;

  /** One thread whose stack and registers hold a text and the way back into a program file. */
  function dumpOf(text: string): Buffer {
    const dump = Buffer.alloc(4096);
    const long = (value: number, at: number) => dump.writeBigUInt64LE(BigInt(value), at);
    dump.write('MDMP');
    dump.writeUInt32LE(3, 8);
    dump.writeUInt32LE(32, 12);
    [[3, 52, 100], [4, 112, 200], [5, 20, 400]].flat().forEach((value, index) => dump.writeUInt32LE(value, 32 + 4 * index));
    for (const list of [100, 200, 400]) dump.writeUInt32LE(1, list);
    const stack = (at: number) => {
      long(STACK, at);
      dump.writeUInt32LE(205, at + 8);
      dump.writeUInt32LE(2000, at + 12);
    };
    stack(104 + 24);
    stack(404);
    dump.writeUInt32LE(1232, 104 + 40);
    dump.writeUInt32LE(2500, 104 + 44);
    long(MODULE, 204);
    dump.writeUInt32LE(0x1000, 212);
    for (const at of [2000, 2101, 2190, 2500 + 416]) dump.write(text, at);
    // Words stand at every eighth address, so here at 2005 and on.
    long(MODULE + 0x10, 2005 + 8 * 10);
    long(MODULE + 0x20, 2500 + 248);
    return dump;
  }

  it('keeps the way through the program and nothing that the page held', () => {
    const dump = dumpOf('token-abcdefg');
    const sent = withoutContent(dump);
    expect(dump.includes('token')).toBe(true);
    for (let at = 0; at < 13; at += 4) expect(sent.includes('token-abcdefg'.slice(at, at + 4))).toBe(false);
    expect(sent.readBigUInt64LE(2085)).toBe(BigInt(MODULE + 0x10));
    expect(sent.readBigUInt64LE(2748)).toBe(BigInt(MODULE + 0x20));
    expect(sent).toHaveLength(dump.length);
  });

  it('is none at all when it can not be read', () => {
    expect(() => withoutContent(Buffer.from('token'))).toThrow();
  });
});
