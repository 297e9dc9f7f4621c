import { formatTags } from './tags';

const formats = new Map<string, Intl.ListFormat>();

/** Several names as a language joins them, "Ada, Bo, and Cy", in pieces: each name is an `element`. */
export function partsOfList(language: string, names: readonly string[]) {
  if (!formats.has(language)) formats.set(language, new Intl.ListFormat(formatTags(language), { type: 'conjunction' }));
  const parts = formats.get(language)!.formatToParts(names);
  // The platform puts next to nothing between names in Thai, where names of other letters would run together.
  const between = (value: string) => (value.includes('และ') ? ' และ ' : ', ');
  return parts.map(({ type, value }) => ({ type, value: language === 'th_TH' && type === 'literal' ? between(value) : value }));
}

/** What stands between the names of a list that goes on: ", " or "、". */
export const commaOf = (language: string): string => partsOfList(language, [...'abcd'])[3]!.value;
