import { FALLBACK_LANGUAGE, keepLeftToRight, PSEUDO_LANGUAGE } from './catalogue';
import { transNumToArab } from './digits';
import { i18n } from './index';
import { fillPlaceholders } from './placeholders';

const rules = new Map<string, Intl.PluralRules | undefined>();

/** The form that a language uses for a count: `ONE`, `FEW`, … One that the platform doesn't know has one form. */
export function pluralForm(code: string, count: number): string {
  if (!rules.has(code)) {
    const [tag] = Intl.PluralRules.supportedLocalesOf(code.replace('_', '-'));
    rules.set(code, tag ? new Intl.PluralRules(tag) : undefined);
  }
  return (rules.get(code)?.select(count) ?? 'other').toUpperCase();
}

/**
 * The text of a plural family (six keys: `key` and `_ZERO` to `_OTHER`) for a
 * count, its placeholders unfilled. `group` is the group of a feature's
 * texts, such as `CONFERENCE_MODULE`. Empty where no language has the family.
 */
export function pluralText(key: string, count: number, group?: string): string {
  const family = group ? `${group}.${key}` : key;
  const find = (code: string) => i18n.messages[code]?.[`${family}_${pluralForm(code, count)}`];
  const own = find(i18n.locale);
  if (own !== undefined || i18n.locale === PSEUDO_LANGUAGE) return own ?? '';
  const english = find(FALLBACK_LANGUAGE) ?? '';
  return english && i18n.isMirrorLanguage() ? keepLeftToRight(english) : english;
}

/**
 * The text of a plural family with its placeholders filled in the order in
 * which they stand, whatever their digits. The count is the second value, or
 * the only one. With another number of values than placeholders the text
 * stays unfilled.
 */
export function selectPluralMessage(key: string, values: readonly (number | string)[], group?: string): string {
  const text = pluralText(key, Number(values[1] ?? values[0]), group);
  const placeholders = /\{\d\}/g;
  if (text.match(placeholders)?.length !== values.length) return text;
  const rest = values[Symbol.iterator]();
  return fillPlaceholders(text, placeholders, { language: i18n.locale, isMirrored: i18n.isMirrorLanguage() }, () => {
    const value = rest.next().value!;
    return [i18n.isArabLanguage() && typeof value === 'number' ? value.toLocaleString('ar-SA') : value];
  });
}

/** A counter such as `12/100` as the active language writes it: in Arabic the limit comes first. */
export function localizeCounterText(counter: string | number): string {
  const text = String(counter);
  return i18n.isArabLanguage() ? transNumToArab(text).split('/').reverse().join('/') : text;
}
