import { expect, test } from 'vitest';
import { nameSearch } from './nameSearch';

test('names are found with whichever i somebody types', () => {
  const names = ['İbrahim Işık', 'IBRAHIM IŞIK', 'ibrahim ışık'];
  for (const typed of [...names, 'ibra', 'İBRA', 'işik', 'IŞIK']) expect(names.filter(nameSearch(typed))).toEqual(names);
  expect(nameSearch('ibrahim')('Abraham')).toBe(false);
});
