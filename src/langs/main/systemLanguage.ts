import { languageCountries } from '../countries';
import type { LanguageCode } from '../languageList';
import { systemLocale } from './localeProbe';

export interface SystemLanguage {
  /** The language for the system's country. */
  readonly Language: LanguageCode;
  /** The country of the system's locale in capitals: `US`. */
  readonly localCountry: string;
}

let found: SystemLanguage | undefined;

function find(): SystemLanguage {
  const { name, neutral } = systemLocale();
  const localCountry = name.split('-').at(-1)!.toUpperCase();
  const match = (Object.keys(languageCountries) as LanguageCode[]).find((code) =>
    languageCountries[code].split(' ').includes(localCountry),
  );
  return { Language: (!neutral && match) || 'en_US', localCountry };
}

/** What the system speaks. Worked out when it is first read: that may run a command. */
export const SystemLanguage: SystemLanguage = {
  get Language() {
    return (found ??= find()).Language;
  },
  get localCountry() {
    return (found ??= find()).localCountry;
  },
};
