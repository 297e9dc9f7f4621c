import { expect, it } from 'vitest';
import { getAt, setAt, type JsonObject } from './keyPath';

it.each<[string, JsonObject, string, JsonObject]>([
  ['makes what is missing', {}, 'my.rzp.loginUrl', { my: { rzp: { loginUrl: 1 } } }],
  ['keeps the neighbours', { my: { a: 0, b: { c: 0 } } }, 'my.b.d', { my: { a: 0, b: { c: 0, d: 1 } } }],
  ['replaces what is no object', { my: 'text' }, 'my.a', { my: { a: 1 } }],
  ['replaces nothing', { my: null }, 'my.a', { my: { a: 1 } }],
  ['reaches into a list', { list: [{ id: 0 }, { id: 0 }] }, 'list[1].id', { list: [{ id: 0 }, { id: 1 }] }],
  ['replaces a list that has no such name', { list: [0] }, 'list.id', { list: { id: 1 } }],
])('a key path %s', (_what, before, keyPath, after) => {
  setAt(before, keyPath, 1);
  expect(before).toEqual(after);
  expect(getAt(before, keyPath)).toBe(1);
});

it.each(['__proto__.polluted', 'a.constructor.prototype.polluted'])('%s leads nowhere', (keyPath) => {
  expect(() => setAt({ a: {} }, keyPath, 1)).toThrow('not allowed');
  expect(getAt({ a: {} }, keyPath.replace('.polluted', ''))).toBeUndefined();
  expect({}).not.toHaveProperty('polluted');
});
