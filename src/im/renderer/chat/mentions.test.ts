import { expect, test } from 'vitest';
import { findLastTrigger, matching } from './mentions';

test.each<[string, string | undefined]>([
  ['@', ''],
  ['hello @an', 'an'],
  ['@Ann and @jo', 'jo'],
  ['@Ann Lee', 'Ann Lee'],
  ['你好@李', '李'],
  ['@ an', undefined],
  ['ann@example', undefined],
  ['no one', undefined],
])('"%s" asks for %s', (text, filter) => {
  expect(findLastTrigger(text)?.filter).toBe(filter);
});

test('a member is found by any part of the name, whatever its case, in the order of the members', () => {
  const names = (filter: string) => matching([{ name: 'Zoe' }, { name: 'JOANNA' }, { name: 'Ann' }], filter).map(({ name }) => name);
  expect(names('an')).toEqual(['JOANNA', 'Ann']);
  expect(names('')).toEqual(['Zoe', 'JOANNA', 'Ann']);
  expect(names('x')).toEqual([]);
});
