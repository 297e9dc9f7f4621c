import { LanguageList, RIGHT_TO_LEFT, type LanguageCode } from '@/langs/languageList';
import english from './en_US.json';

/** What the service's pages say, and what it names for clients. */
type Key = keyof typeof english;
type Texts = Record<Key, string>;
/** The texts whose keys begin with this word, by what follows it. */
type Group<Name extends string> = { [Each in Key as Each extends `${Name}.${infer Rest}` ? Rest : never]: string };

const files = import.meta.glob<Partial<Texts>>('./*.json', { import: 'default', eager: true });

/** The language that a client or page names; English for one that can't be chosen. */
export function pageLanguage(code: unknown): LanguageCode {
  const type = String(code).replace('-', '_');
  return LanguageList.find((each) => each.type === type)?.type ?? 'en_US';
}

export const textsIn = (language: LanguageCode): Texts => ({ ...english, ...files[`./${language}.json`] });

export function groupIn<Name extends string>(language: LanguageCode, name: Name): Group<Name> {
  const own = Object.entries(textsIn(language)).filter(([key]) => key.startsWith(`${name}.`));
  return Object.fromEntries(own.map(([key, text]) => [key.slice(name.length + 1), text])) as Group<Name>;
}

/** One text in each language. */
export const inAllLanguages = (key: Key) => LanguageList.map(({ type }) => textsIn(type)[key]);

/** For a page's `lang` and `dir`. */
export const writingOf = (language: LanguageCode) => ({
  lang: language.replace('_', '-'),
  dir: RIGHT_TO_LEFT.includes(language) ? 'rtl' : 'ltr',
});
