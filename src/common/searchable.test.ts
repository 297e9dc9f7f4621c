import { expect, test } from 'vitest';
import { searchable } from './searchable';

test('names are found with whichever i somebody types', () => {
  for (const typed of ['ibrahim ışık', 'İbrahim Işık', 'IBRAHIM IŞIK']) expect(searchable('İbrahim Işık')).toBe(searchable(typed));
});
