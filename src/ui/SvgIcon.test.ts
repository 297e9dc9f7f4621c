/*
 * Reads the sources as text and checks that the icon names found in them by pattern are keys of
 * some icons.json.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';

const read = (ending: RegExp) =>
  readdirSync('src', { recursive: true, encoding: 'utf8' })
    .filter((path) => ending.test(path))
    .map((path) => readFileSync(join('src', path), 'utf8'));

test('every icon that the code names has a picture', () => {
  const icons = new Set(read(/\bicons\.json$/).flatMap((file) => Object.keys(JSON.parse(file) as object)));
  // The lookbehind leaves out .test.ts files, this one included.
  const named = read(/(?<!\.test)\.(ts|vue)$/).flatMap((code) => [
    ...[...code.matchAll(/(?<![:\w])(?:icon-class="|icon(?:Class)?: ')([\w-]+)/g)].map(([, name]) => name!),
    // A tab has a second one while it is selected.
    ...[...code.matchAll(/registerTab\('\w+', '[^']+', '([\w-]+)'/g)].flatMap(([, name]) => [name!, `${name}-act`]),
  ]);
  // If the patterns stopped matching, the list would be empty and the next check would pass for
  // nothing.
  expect(named.length).toBeGreaterThan(20);
  expect(named.filter((name) => !icons.has(name))).toEqual([]);
});
