import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
/* eslint-disable import-x/no-restricted-paths -- What counts is the texts that a window has loaded, so this loads one's features. */
import { createPinia } from 'pinia';
import { beforeAll, expect, test, vi } from 'vitest';
import { createMemoryHistory, createRouter } from 'vue-router';
import { eventBus } from '@/framework/common/events';
import { injector } from '@/framework/common/injector';
import type { Logger } from '@/framework/common/logger';
import { loadModules } from '@/renderer/modules';
import { createRegistry } from '@/renderer/registry';
import { PSEUDO_LANGUAGE, type TextTable } from './catalogue';
import { languageCountries } from './countries';
import { i18n } from './index';
import { LanguageList } from './languageList';
import { pluralForm } from './plural';

// Any window but the main one: that would sign in.
vi.mock('@/platform/runtime/renderer', () => ({ runtime: { kind: 'other' } }));

const files = import.meta.glob<TextTable>(['/src/**/langs/**/*.json', '/service/langs/*.json'], { import: 'default', eager: true });
const sources = readdirSync('src', { recursive: true, encoding: 'utf8' }).filter(
  (path) => /\.(ts|vue)$/.test(path) && !/\.test\.ts$/.test(path),
);

/** Where the texts lie, and the group that their keys get. */
const catalogues = {
  '/src/langs/': '',
  '/src/im/langs/': 'IM_MODULE.',
  '/src/conference/langs/': 'CONFERENCE_MODULE.',
  '/src/conference/langs/timezones/': 'CONFERENCE_TIMEZONE.TIME_ZONE.',
  '/src/classroom/langs/': '',
};

/** The local service has texts too. */
const folders = [...Object.keys(catalogues), '/service/langs/'];

/** What is meant to be as it is, by rule; with a language in front where it holds for that one only. */
const exceptions: Record<string, string[]> = {
  'has no English text': ['zh_CN OV_site_no_number'],
  'is missing': ['zh_CN KVT_Course_Create_Now'],
  'is empty': ['OV_Contact_AgreedAddFriend', 'OV_Message_SetUp', 'OV_Message_crowd'].map((key) => `zh_CN ${key}`),
  'begins or ends with a blank': [
    'OV_Contact_No_Friend_EUR',
    'KVT_Liveportal_CoursePage',
    ...['KVT_Course_Type', 'KVT_Course_Status', 'KVT_Class_Time', 'KVT_Classess'].map((key) => `fr_FR ${key}`),
    'el_GR CONF_TIME_PICKER_HOUR_ONE',
    'el_GR CONF_TIME_PICKER_HOUR_OTHER',
  ],
  'holds a character of markup': [
    'OV_Login_Unload_Title_Or',
    'KVT_Normal_Quickly',
    // Ways through the pages, never set as markup.
    'CONF_TITLE_JOINTYPE',
    'KVT_Course_End_Tip',
    'class.invitation',
  ],
  'holds U+00A0': ['KVT_Liveportal_CoursePage'],
  // Names.
  'is still English': ['OV_Message_FanClub', 'pl_PL OV_System_Proxy'],
  'lacks the name as it is written in Latin letters': [
    'hu_HU OV_Icon_OpenOrvane',
    'zh_HK CONF_FORCE_UPGRADE_VERSION',
    'zh_TW CONF_FORCE_UPGRADE_VERSION',
  ],
  'lacks its number': ['CONF_ERR_CODE_2009'],
  'lacks forms of its plural family': ['CONF_HOLDING_REMOVE_SOME_ONE', 'CONF_BAND_CLEAR_OTHER', 'CONF_VIDEORESOLUTION_OTHER'],
  // Marks of the sign-in that nobody shows, and names of the meeting's constants.
  'is used but has no text': [
    'OV_SessionId_Invalid',
    'OV_Cross_Site_login',
    // Chinese only: between a number and what it counts.
    'OV_site_no_number',
    'CONF_JOIN_FAIL',
    'CONF_JOIN_PASSWORD_WRONG',
    'CONF_JOIN_LOCKED',
  ],
};

/** Characters that nobody sees, each with the languages that have it in a catalogue. All others have got in by mistake. */
const unseen: Record<string, Record<string, string>> = {
  '/src/langs/': {
    '\u00A0': 'cs_CZ de_DE et_EE fi_FI fr_FR it_IT lt_LT lv_LV nb_NO pl_PL pt_PT sv_SE',
    '\u200E\u200F': 'iw_IL',
    '\u202A\u202C': 'ar_SA',
  },
  '/src/im/langs/': {
    '\u00A0': 'et_EE fr_FR lt_LT lv_LV pl_PL sk_SK sl_SI sv_SE',
    '\u2011': 'fi_FI',
    '\u200E\u200F': 'ar_SA iw_IL',
    '\u202A\u202C': 'ar_SA iw_IL',
  },
  '/src/conference/langs/': {
    '\u00A0': 'cs_CZ de_DE el_GR et_EE fr_FR lt_LT lv_LV uk_UA',
    '\u200B': 'sv_SE',
    '\u200F': 'ar_SA iw_IL',
    '\u202A\u202C': 'ar_SA',
  },
  '/src/classroom/langs/': {
    '\u00A0': 'cs_CZ es_ES es_US et_EE fi_FI fr_FR in_ID it_IT lt_LT lv_LV ms_MY nb_NO pt_PT sk_SK sl_SI sv_SE uk_UA zh_CN zh_TW',
    '\u200B': 'de_DE',
    '\u2011': 'fi_FI',
    '\u200E\u200F': 'ar_SA iw_IL',
  },
  '/service/langs/': { '\u00A0': 'fr_FR', '\u2066\u2069': 'ar_SA iw_IL' },
};
const UNSEEN = /[\u00A0\u00AD\u200B-\u200F\u2011\u202A-\u202E\u2060-\u2069\uFEFF]/g;

/** They tell people what the button in `OV_Login_Agree` means. */
const NAMES_BUTTON = new Set(['OV_Login_NeedNetwork', 'OV_PrivacyLinkDesriptionWithStyle', 'OV_OrvaneAgreementOverseaAgreeingEx']);

const FORMS = ['ZERO', 'ONE', 'TWO', 'FEW', 'MANY', 'OTHER'];
/** Without what is the same in every language. */
const wordsOf = (text: string) => text.replace(/\{\w+\}|Orvane|Quandor( ID)?|HTTP/gi, '').match(/\p{L}{2,}/gu) ?? [];
const placeholders = (text: string) => (text.match(/\{\w+\}/g) ?? []).sort().join();

/** These say some counts in words. */
const COUNTS_IN_WORDS = new Set(['ar_SA', 'ms_MY']);
/** Whether a form of a plural family may have the count where English has none, or none where English has it. */
function mayCount(code: string, key: string, text: string): boolean {
  const form = FORMS.find((each) => key.endsWith(`_${each}`));
  if (!form) return false;
  if (!placeholders(text)) return COUNTS_IN_WORDS.has(code);
  // The schedule's form has its numbers in fields of their own, from 0 to 59.
  return key.startsWith('CONF_TIME_PICKER_') && !Array.from({ length: 60 }, (_, count) => pluralForm(code, count)).includes(form);
}

/** The languages of one catalogue, English first. */
function languagesIn(folder: string): [code: string, texts: TextTable][] {
  return Object.entries(files)
    .filter(([path]) => path.startsWith(folder) && !path.slice(folder.length).includes('/'))
    .map(([path, texts]): [string, TextTable] => [path.slice(folder.length, -'.json'.length), texts])
    .sort(([a], [b]) => Number(b === 'en_US') - Number(a === 'en_US'));
}

function* faultsOf(code: string, texts: TextTable, english: TextTable, folder: string): Generator<[key: string, fault: string]> {
  const capitals = (text: string) => text.toLocaleUpperCase(code.replace('_', '-'));
  const marks = Object.entries(unseen[folder] ?? {}).filter(([, languages]) => languages.includes(code));
  // British English holds only what it writes otherwise.
  if (code !== 'en_GB') for (const key in english) if (!(key in texts)) yield [key, 'is missing'];
  for (const [key, text] of Object.entries(texts)) {
    const original = english[key];
    const family = FORMS.find((form) => key.endsWith(`_${form}`)) && key.slice(0, key.lastIndexOf('_'));
    if (original === undefined) yield [key, 'has no English text'];
    else if (placeholders(text) !== placeholders(original) && !mayCount(code, key, text)) yield [key, 'has other placeholders than English'];
    if (/(\{\w+\}).*\1/s.test(text)) yield [key, 'holds a placeholder twice'];
    if (family && FORMS.some((form) => !(`${family}_${form}` in english))) yield [key, 'lacks forms of its plural family'];
    if (text === '') yield [key, 'is empty'];
    else if (text !== text.trim()) yield [key, 'begins or ends with a blank'];
    if (/[<>&]/.test(text)) yield [key, 'holds a character of markup'];
    if (code !== 'en_US' && text === original && wordsOf(text).length > 1) yield [key, 'is still English'];
    if (text !== text.normalize('NFC')) yield [key, 'has characters in parts'];
    for (const mark of new Set(text.match(UNSEEN))) {
      if (!marks.some(([own]) => own.includes(mark))) yield [key, `holds U+${mark.charCodeAt(0).toString(16).toUpperCase().padStart(4, '0')}`];
    }
    if (NAMES_BUTTON.has(key) && !capitals(text).includes(capitals(texts.OV_Login_Agree!))) yield [key, 'names another button'];
    if (key.endsWith('_Import_DefaultName') && /[\\/:*?"<>|]|\.$/.test(text)) yield [key, 'is no name for a file'];
    const error = /^CONF_ERR_CODE_(\d+)$/.exec(key)?.[1];
    if (error && !text.includes(error)) yield [key, 'lacks its number'];
    for (const name of [/orvane/i, /quandor/i]) {
      if (original && name.test(original) && !name.test(text)) yield [key, 'lacks the name as it is written in Latin letters'];
    }
  }
}

const isMeant = (code: string, key: string, fault: string) =>
  exceptions[fault]?.some((exception) => exception === key || exception === `${code} ${key}`);

test.each(folders)('the texts in %s are whole and fit the English ones', (folder) => {
  const languages = languagesIn(folder).filter(([code]) => code !== PSEUDO_LANGUAGE);
  const english = languages[0]![1];
  const faults = languages.flatMap(([code, texts]) =>
    [...faultsOf(code, texts, english, folder)]
      .filter(([key, fault]) => !isMeant(code, key, fault))
      .map(([key, fault]) => `${folder}${code}.json: ${key} ${fault}`),
  );
  // The names of time zones are those of the system, but in two languages.
  const codes = folder.includes('timezones') ? ['en_US', 'zh_CN'] : LanguageList.map(({ type }) => type);
  expect(languages.map(([code]) => code).sort()).toEqual(codes.sort());
  expect(faults).toEqual([]);
});

test('each country has one language', () => {
  const countries = Object.values(languageCountries).flatMap((list) => list.split(' '));
  expect(countries.filter((country, at) => countries.indexOf(country) !== at)).toEqual([]);
});

test('the pseudo-language numbers English texts, each with a number of its own', () => {
  const marks = Object.keys(catalogues).flatMap((folder) => {
    const languages = new Map(languagesIn(folder));
    return Object.entries(languages.get(PSEUDO_LANGUAGE) ?? {}).map(([key, mark]) => {
      expect(languages.get('en_US'), key).toHaveProperty([key]);
      return mark;
    });
  });
  const numbered = marks.filter((mark) => mark !== '');
  expect(numbered.filter((mark) => !/^\[MK_\d{6}\]_$/.test(mark))).toEqual([]);
  expect(new Set(numbered).size).toBe(numbered.length);
});

/** The texts that a window has, once every feature is loaded. */
beforeAll(async () => {
  const router = createRouter({ history: createMemoryHistory(), routes: [] });
  const error = vi.fn();
  const logger = { info: () => undefined, error } as unknown as Logger;
  await loadModules(createRegistry({ i18n, router, store: createPinia(), eventBus, injector, logger }));
  expect(error.mock.calls).toEqual([]);
});

test('every text comes out as it stands in its file', async () => {
  for (const code of new Set(Object.keys(catalogues).flatMap((folder) => languagesIn(folder).map(([name]) => name)))) {
    if (code === PSEUDO_LANGUAGE) continue;
    await i18n.setLocale(code);
    const changed = Object.entries(catalogues).flatMap(([folder, prefix]) =>
      Object.entries(new Map(languagesIn(folder)).get(code) ?? {})
        .filter(([key, text]) => i18n.t(prefix + key) !== text)
        .map(([key]) => `${code} ${prefix}${key}`),
    );
    expect(changed).toEqual([]);
  }
});

const groupOf = (path: string) => catalogues[`/src/${path.split('/')[0]}/langs/` as keyof typeof catalogues] ?? '';

test('every key that the code names has a text', async () => {
  await i18n.setLocale('en_US');
  const missing = sources.flatMap((path) =>
    // A feature may name its own texts without their group.
    [...readFileSync(join('src', path), 'utf8').matchAll(/(['"`])((?:(?:IM|CONFERENCE)_[A-Z_.]+\.)?(?:OV|CONF|KVT|KTV)_[\w.]*\w)\1/g)]
      .map(([, , key]) => key!)
      .filter((key) => ![key, `${key}_OTHER`, groupOf(path) + key].some((each) => i18n.textOf(each) !== undefined))
      .filter((key) => !isMeant('', key, 'is used but has no text'))
      .map((key) => `${path}: ${key}`),
  );
  expect(missing).toEqual([]);
});

test('the shell shows only texts that are there before the features', () => {
  const own = new Map(languagesIn('/src/langs/')).get('en_US')!;
  const early = sources.filter((path) => /^(common|main|renderer)\//.test(path));
  const late = early.flatMap((path) =>
    [...readFileSync(join('src', path), 'utf8').matchAll(/i18n\.t\('(\w[\w.]*)'/g)]
      .filter(([, key]) => !(key! in own))
      .map(([, key]) => `${path}: ${key}`),
  );
  expect(early.length).toBeGreaterThan(0);
  expect(late).toEqual([]);
});
