import { partsOfList } from './lists';

/** The language of a text, by its code. */
export interface Writing {
  language: string;
  isMirrored: boolean;
}

const [FIRST_STRONG, END] = ['\u2068', '\u2069'];
const [LEFT_TO_RIGHT, RIGHT_TO_LEFT] = ['\u200e', '\u200f'];
/** Letters that are written from right to left, and marks that change the direction. */
const TURNING = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc\u{10800}-\u{10fff}\u{1e800}-\u{1efff}\p{Bidi_Control}]/u;
/** What would turn in a text from right to left: letters, and numbers with a sign between them, such as a range. */
const TURNED = /[\p{L}\p{Bidi_Control}]|\d \S \d/u;

/**
 * Fills a text's placeholders; one without values stays, several values are joined as the language does. A value of another direction
 * than the text, such as a name, is kept apart: it can't turn the words around it. The text then says its own direction
 * first, for places that go by the first letter. All other texts stay free of marks, to be copied and searched.
 */
export function fillPlaceholders(
  text: string,
  placeholders: RegExp,
  { language, isMirrored }: Writing,
  valuesOf: (name: string) => readonly unknown[] | undefined,
): string {
  const turns = isMirrored ? TURNED : TURNING;
  let isMixed = false;
  const write = (value: unknown) => {
    const plain = String(value ?? '');
    if (!turns.test(plain)) return plain;
    isMixed = true;
    return isolate(plain);
  };
  const filled = text.replace(placeholders, (placeholder, name: string) => {
    const values = valuesOf(name)?.map(write);
    if (!values) return placeholder;
    // Several names in one pair of brackets get a pair each.
    const isBracketed = text.includes(`「${placeholder}」`);
    return partsOfList(language, values).map(({ type, value }) => (isBracketed && type === 'literal' ? `」${value}「` : value)).join('');
  });
  if (!isMixed) return filled;
  return (isMirrored ? RIGHT_TO_LEFT : LEFT_TO_RIGHT) + filled;
}

/**
 * Names for a text that somebody writes: where the two mix directions, the names are kept apart, and the mark, which goes
 * before the text, says its direction. That is the one of its own first letter.
 */
export function keptApart(names: readonly string[], text: string): { names: string[]; mark: string } {
  const letters = (text + names.join('')).match(/\p{L}/gu) ?? [];
  const [isMirrored, ...others] = letters.map((letter) => TURNING.test(letter));
  if (!names.length || !others.includes(!isMirrored)) return { names: [...names], mark: '' };
  return { names: names.map(isolate), mark: isMirrored ? RIGHT_TO_LEFT : LEFT_TO_RIGHT };
}

/** A mark without its other half would end the isolation early, or never. */
function isolate(value: string): string {
  let open = 0;
  const balanced = value.replace(/[\u2066-\u2069]/g, (mark) => {
    if (mark !== END) open++;
    else if (open) open--;
    else return '';
    return mark;
  });
  return FIRST_STRONG + balanced + END.repeat(open + 1);
}
