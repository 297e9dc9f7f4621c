import { formatTags } from './tags';

const formats = new Map<string, Intl.ListFormat>();

/** Joins several names as a language does: "Ada, Bo, and Cy". */
export function listFormat(language: string): Intl.ListFormat {
  if (!formats.has(language)) formats.set(language, new Intl.ListFormat(formatTags(language), { type: 'conjunction' }));
  return formats.get(language)!;
}

/** What stands between the names of a list that goes on: ", " or "、". */
export const commaOf = (language: string): string => listFormat(language).formatToParts([...'abcd'])[3]!.value;
