import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { EventEmitter } from '../common/events';
import { Log } from '../common/logger';
import { applyLogger } from './index';
import { LogFiles } from './logFiles';

let folder: string;
let log: Log;
let files: LogFiles;
const contentOf = (name: string) => {
  files.flush();
  return readFileSync(join(folder, name), 'utf8');
};

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'orvane-logs-'));
  log = new Log();
  files = new LogFiles(folder);
});
afterEach(() => rmSync(folder, { recursive: true }));

it('writes lines of the file level and above, also those from before the files were there', () => {
  const main = log.get('main', 'warn', 'error');
  main.warn('early');
  log.writeTo(files.write);
  main.info('too low');
  expect(log.get('main', 'debug')).toBe(main);
  main.scope('browser) (index').error('Failed:', new Error('no space'), { at: new Date(0), cause: new Error('disk') }, 5, null);
  const lines = contentOf('main.log').split('\n');
  expect(lines[0]).toMatch(/^\[\d{4}-\d\d-\d\d \d\d:\d\d:\d\d\.\d{3}\]\[warn\]\[\] > early$/);
  expect(lines[1]).toMatch(/\]\[error\]\[browser\) \(index\] > Failed: Error: no space$/);
  expect(lines.at(-2)).toMatch(/ {"at":"1970-01-01T00:00:00.000Z","cause":"Error: disk.*"} 5 null$/);
});

it('keeps secrets out, in records and in texts', () => {
  log.writeTo(files.write);
  const refused = new Error('GET https://a.example/?code=s3cret&lang=en failed, authorization: Bearer s3cret');
  log.get('main').info({ accessToken: 's3cret', id: 7 }, 'https://a.example/?access_token=s3cret#/im', refused, 'getToken: done');
  const text = contentOf('main.log');
  expect(text).not.toContain('s3cret');
  for (const rest of ['"id":7', '#/im', '&lang=en failed', 'getToken: done']) expect(text).toContain(rest);
});

it('never lets a file grow beyond its limit, and keeps the one before', () => {
  log.writeTo(files.write);
  const small = log.get('small', 'info', 'error', 1000);
  for (let count = 100; count < 130; count++) small.info(`${count} ${'é'.repeat(50)}`);
  files.flush();
  small.info('z'.repeat(5000));
  const [now, before] = [contentOf('small.log'), contentOf('small.old.log')];
  for (const text of [now, before]) expect(Buffer.byteLength(text)).toBeLessThanOrEqual(1000);
  expect((before + now).match(/> (\d+|z)/g)?.slice(-4)).toEqual(['> 127', '> 128', '> 129', '> z']);
});

it('keeps as many full files as the log asks for', () => {
  log.writeTo(files.write);
  const small = log.get('small', 'info', 'error', 400, 2);
  for (const letter of 'aaabbbcccddd') small.info(letter.repeat(90));
  files.flush();
  const kept = readdirSync(folder).map((name) => [name, contentOf(name).at(-2)]);
  expect(Object.fromEntries(kept)).toEqual({ 'small.log': 'd', 'small.old.log': 'c', 'small.old2.log': 'b' });
});

it("writes a page's console with the level of each message and without the page's date", () => {
  log.writeTo(files.write);
  const page = new EventEmitter();
  const on = vi.fn((event: 'console', listener: (message: { level: 0 | 1 | 2 | 3; text: string }) => void) => {
    page.on(event, listener);
    return () => page.off(event, listener);
  });
  applyLogger({ logger: log.get('main'), page: { on }, label: 'loginView renderer log:' });
  page.emit('console', { level: 2, text: '[2026-01-01 10:00:00.000][info][renderer) (a] > text' });
  page.emit('console', { level: 0, text: 'too low' });
  expect(contentOf('main.log')).toMatch(/\]\[warn\]\[\] > loginView renderer log: \[info\]\[renderer\) \(a\] > text\n$/);
});
