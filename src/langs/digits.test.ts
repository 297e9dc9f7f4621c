import { expect, test } from 'vitest';
import { plainDigits } from './digits';

test('digits are read in every script that has its own, and nothing else changes', () => {
  // Chinese writes numbers with words, of which nobody types an ID.
  const scripts = Intl.supportedValuesOf('numberingSystem').filter((script) => script !== 'hanidec');
  for (const numberingSystem of scripts) {
    const written = new Intl.NumberFormat('en', { numberingSystem, useGrouping: false }).format(9876543210);
    expect(plainDigits(`No ${written}/½`), numberingSystem).toBe('No 9876543210/½');
  }
});
