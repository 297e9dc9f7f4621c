import { expect, test } from 'vitest';
import { createCatalogue, type LanguageFiles, type TextTable } from './catalogue';

const folder = (languages: Record<string, TextTable>): LanguageFiles =>
  Object.fromEntries(Object.entries(languages).map(([code, texts]) => [`./langs/${code}.json`, () => Promise.resolve(texts)]));

const english = {
  plain: 'Costs {0} in {1}',
  named: '{checked} of {total}',
  syntax: "a@b.c | {'x'} $5 {} {0}",
  onlyEnglish: 'English',
  'group.member': 'Member {0}',
  bracketed: '邀請了「{0}」',
};
const files = folder({ en_US: english, fr_FR: { plain: 'Coûte {0} en {1}', empty: '' }, zz_ZX: { plain: '[MK_1]_' } });

async function catalogueIn(code: string) {
  const catalogue = createCatalogue();
  await catalogue.addCatalogue('M.', files);
  await catalogue.setLocale(code);
  return catalogue;
}

test.each([
  ['en_US', 'M.plain', ['5', '{0}'], 'Costs 5 in {0}'],
  ['en_US', 'M.plain', { 0: 5, 1: '$&' }, 'Costs 5 in $&'],
  ['en_US', 'M.plain', [5], 'Costs 5 in {1}'],
  ['en_US', 'M.named', { checked: 1, total: 2 }, '1 of 2'],
  ['en_US', 'M.syntax', [7], "a@b.c | {'x'} $5 {} 7"],
  ['en_US', 'M.group.member', ['x'], 'Member x'],
  ['en_US', 'plain', undefined, 'plain'],
  ['en_US', 'constructor', undefined, 'constructor'],
  ['fr_FR', 'M.plain', ['5', 'mai'], 'Coûte 5 en mai'],
  ['fr_FR', 'M.onlyEnglish', undefined, 'English'],
  ['fr_FR', 'M.empty', undefined, ''],
  ['de_DE', 'M.onlyEnglish', undefined, 'English'],
  ['ar_SA', 'M.onlyEnglish', undefined, '\u2066English\u2069'],
  ['en_US', 'M.plain', ['\u200fAnn', 'עדה'], '\u200eCosts \u2068\u200fAnn\u2069 in \u2068עדה\u2069'],
  ['en_US', 'M.plain', [['Bo', 'עדה'], 2], '\u200eCosts Bo and \u2068עדה\u2069 in 2'],
  ['en_US', 'M.bracketed', [['Bo', 'Cy']], '邀請了「Bo」 and 「Cy」'],
  ['en_US', 'M.group.member', ['\u2069\u202ex\u2067'], '\u200eMember \u2068\u202ex\u2067\u2069\u2069'],
  ['ar_SA', 'M.group.member', ['Ann'], '\u200f\u2066Member \u2068Ann\u2069\u2069'],
  ['ar_SA', 'M.group.member', ['1920 * 1080'], '\u200f\u2066Member \u20681920 * 1080\u2069\u2069'],
  ['ar_SA', 'M.group.member', [12], '\u2066Member 12\u2069'],
  ['zz_ZX', 'M.plain', [1, 2], '[MK_1]_Costs 1 in 2'],
  ['zz_ZX', 'M.onlyEnglish', undefined, 'M.onlyEnglish'],
])('%s: %s with %j is %s', async (code, key, values, text) => {
  expect((await catalogueIn(code)).t(key, values)).toBe(text);
});

test('only the active language and English stay in memory', async () => {
  const catalogue = await catalogueIn('fr_FR');
  await catalogue.setLocale('en_US');
  expect(Object.keys(catalogue.messages.fr_FR!)).toEqual([]);
  expect(catalogue.t('M.plain')).toBe(english.plain);
});

test('a language that cannot be read leaves everything as it is, and can be tried again', async () => {
  const catalogue = await catalogueIn('en_US');
  let isThere = false;
  const load = () => (isThere ? Promise.resolve({ extra: 'Zusatz' }) : Promise.reject(new Error('gone')));
  await catalogue.addCatalogue('N.', { 'en_US.json': () => Promise.resolve({ extra: 'Extra' }), 'de_DE.json': load });
  await expect(catalogue.setLocale('de_DE')).rejects.toThrow('gone');
  expect([catalogue.locale, catalogue.t('N.extra')]).toEqual(['en_US', 'Extra']);
  isThere = true;
  await catalogue.setLocale('de_DE');
  expect([catalogue.locale, catalogue.t('N.extra')]).toEqual(['de_DE', 'Zusatz']);
});

test('the last of several choices counts, and has the texts that were added meanwhile', async () => {
  const catalogue = await catalogueIn('en_US');
  const arrivals: (() => void)[] = [];
  const slowly = (text: string) => () => new Promise<TextTable>((resolve) => arrivals.push(() => resolve({ slow: text })));
  const added = catalogue.addCatalogue('S.', { 'fr_FR.json': slowly('lent') });
  await added;
  const first = catalogue.setLocale('fr_FR');
  const second = catalogue.setLocale('de_DE');
  const late = catalogue.addCatalogue('L.', folder({ de_DE: { late: 'spät' } }));
  await Promise.all([second, late]);
  arrivals.forEach((arrive) => arrive());
  await first;
  expect([catalogue.locale, catalogue.t('L.late'), catalogue.t('S.slow')]).toEqual(['de_DE', 'spät', 'S.slow']);
});

test('merged texts lie over those of the files and outlast a change of language', async () => {
  const catalogue = await catalogueIn('fr_FR');
  const merge = () => catalogue.mergeLocaleMessage('fr_FR', { M: { plain: 'Autre' }, K: { deep: 'Profond' } });
  merge();
  merge();
  await catalogue.setLocale('en_US');
  expect(catalogue.t('M.plain')).toBe(english.plain);
  await catalogue.setLocale('fr_FR');
  expect([catalogue.t('M.plain'), catalogue.t('K.deep'), catalogue.t('M.onlyEnglish')]).toEqual(['Autre', 'Profond', 'English']);
});

test.each([
  ['tr_TR', 'iptal', 'İPTAL', false, false],
  ['en_US', 'iptal', 'IPTAL', false, false],
  ['iw_IL', 'id', 'ID', true, false],
  ['ar_SA', 'id', 'ID', true, true],
])('%s writes %s in capitals as %s', async (code, text, capitals, isMirrored, isArab) => {
  const catalogue = await catalogueIn(code);
  expect(catalogue.upperCase(text)).toBe(capitals);
  expect([catalogue.isMirrorLanguage(), catalogue.isArabLanguage()]).toEqual([isMirrored, isArab]);
});
