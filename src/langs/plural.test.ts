import { beforeAll, expect, test } from 'vitest';
import { i18n } from './index';
import { localizeCounterText, pluralText, selectPluralMessage } from './plural';

const FORMS = ['ZERO', 'ONE', 'TWO', 'FEW', 'MANY', 'OTHER'];
const family = (key: string, text: (form: string) => string) =>
  Object.fromEntries(FORMS.map((form) => [`${key}_${form}`, text(form)]));

const TRANSLATED = ['fr_FR', 'pt_BR', 'ar_SA', 'ru_RU', 'pl_PL', 'lt_LT', 'iw_IL', 'in_ID', 'zh_CN'];

beforeAll(() => {
  i18n.mergeLocaleMessage('en_US', { G: { ...family('n', (form) => `en ${form} {0}`), ...family('two', () => '{1} then {0}') } });
  for (const code of TRANSLATED) i18n.mergeLocaleMessage(code, { G: family('n', (form) => `${form} {0}`) });
});

test.each([
  ['en_US', { 0: 'en OTHER', 1: 'en ONE', 1.5: 'en OTHER' }],
  // No text of its own: English, by the English rule.
  ['cs_CZ', { 1: 'en ONE', 3: 'en OTHER' }],
  ['fr_FR', { 0: 'ONE', 1.9: 'ONE', 2: 'OTHER' }],
  ['pt_BR', { 0: 'ONE', 1.9: 'ONE', 2: 'OTHER' }],
  ['ar_SA', { 0: 'ZERO', 2: 'TWO', 103: 'FEW', 111: 'MANY', 100: 'OTHER', 2.5: 'OTHER' }],
  ['ru_RU', { 1: 'ONE', 21: 'ONE', 3: 'FEW', 0: 'MANY', 11: 'MANY', 12: 'MANY', 25: 'MANY', 1.5: 'OTHER' }],
  ['pl_PL', { 1: 'ONE', 2: 'FEW', 5: 'MANY', 12: 'MANY', 21: 'MANY', 22: 'FEW', 1.5: 'OTHER' }],
  ['lt_LT', { 1: 'ONE', 2: 'FEW', 10: 'OTHER', 11: 'OTHER', 21: 'ONE', 1.5: 'MANY' }],
  ['iw_IL', { 1: 'ONE', 2: 'TWO', 20: 'OTHER' }],
  ['in_ID', { 1: 'OTHER' }],
  ['zh_CN', { 1: 'OTHER' }],
] as const)('%s chooses the form that its grammar asks for', async (code, forms) => {
  await i18n.setLocale(code);
  const counts = Object.keys(forms).map(Number);
  expect(Object.fromEntries(counts.map((count) => [count, pluralText('n', count, 'G').replace(' {0}', '')]))).toEqual(forms);
});

test('placeholders are filled in the order in which they stand; the count is the second value', async () => {
  await i18n.setLocale('en_US');
  expect(selectPluralMessage('n', [1], 'G')).toBe('en ONE 1');
  expect(selectPluralMessage('n', ['1', 'b'], 'G')).toBe('en OTHER {0}');
  expect(selectPluralMessage('two', ['a', 1], 'G')).toBe('a then 1');
  expect(selectPluralMessage('nothing', [1])).toBe('');
  await i18n.setLocale('ar_SA');
  expect(selectPluralMessage('n', [1200], 'G')).toBe('OTHER ١٬٢٠٠');
});

test('the pseudo-language has one form and nothing to fall back on', async () => {
  await i18n.setLocale('zz_ZX');
  expect(selectPluralMessage('OV_Desk_CurrentTimeNotInBeginClassTime', [1])).toBe('');
  i18n.mergeLocaleMessage('zz_ZX', { G: family('z', (form) => form) });
  expect(pluralText('z', 1, 'G')).toBe('OTHER');
});

test('a counter names its limit first in Arabic', async () => {
  await i18n.setLocale('en_US');
  expect(localizeCounterText('5/20')).toBe('5/20');
  await i18n.setLocale('ar_SA');
  expect(localizeCounterText('5/20')).toBe('٢٠/٥');
});
