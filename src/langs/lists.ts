import { formatTags } from './tags';

const formats = new Map<string, Intl.ListFormat>();

/** Several names as a language joins them, "Ada, Bo, and Cy", in pieces: each name is an `element`. */
export function partsOfList(language: string, names: readonly string[]) {
  if (!formats.has(language)) formats.set(language, new Intl.ListFormat(formatTags(language), { type: 'conjunction' }));
  // The platform expects Thai names, which need no blank before the word "and".
  return formats.get(language)!.formatToParts(names).map(({ type, value }) => ({
    type,
    value: type === 'literal' ? value.replace(/ ?และ ?/, ' และ ') : value,
  }));
}

/** What stands between the names of a list that goes on: ", " or "、". */
export const commaOf = (language: string): string => partsOfList(language, [...'abcd'])[3]!.value;
