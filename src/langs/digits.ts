import { i18n } from './index';
import { formatTags } from './tags';

/** The value with Arabic-Indic digits; other characters stay. */
export function transNumToArab(value: number | string): string {
  return String(value).replace(/\d/g, (digit) => String.fromCharCode('٠'.charCodeAt(0) + Number(digit)));
}

const isDigit = (code: number) => /\p{Nd}/u.test(String.fromCodePoint(code));

/** What somebody has typed, with the digits 0 to 9 in place of those of any other script; other characters stay. */
export function plainDigits(text: string): string {
  return text.replace(/\p{Nd}/gu, (digit) => {
    const code = digit.codePointAt(0)!;
    // Each script has its ten in a row, from zero on; where rows follow each other, every tenth is a zero.
    let before = 0;
    while (isDigit(code - before - 1)) before += 1;
    return String(before % 10);
  });
}

/**
 * A number in the digits of the active language. In a list, every number is
 * replaced in place by its text, with the language's separators, so that the
 * list can fill a catalogue text.
 */
export function handleNumberLocale(value: number | string): string;
export function handleNumberLocale(values: unknown[]): unknown[];
export function handleNumberLocale(value: number | string | unknown[]): string | unknown[] {
  if (!Array.isArray(value)) return i18n.isArabLanguage() ? transNumToArab(value) : String(value);
  const format = new Intl.NumberFormat(formatTags(i18n.locale));
  value.forEach((item: unknown, index) => {
    const isNumber = typeof item === 'number' || (typeof item === 'string' && /^\d+$/.test(item));
    if (isNumber) value[index] = format.format(Number(item));
  });
  return value;
}

/** A number as a clock shows it: at least two digits, those of the active language. */
export function formatDisplayTime(value: number): string {
  return handleNumberLocale(String(value).padStart(2, '0'));
}
