import kit from 'element-plus/es/locale/lang/sr';

const LETTERS: Record<string, string> = {
  ...Object.fromEntries([...'абвгдђежзијклмнопрстћуфхцчш'].map((letter, at) => [letter, [...'abvgdđežzijklmnoprstćufhcčš'][at]!])),
  љ: 'lj',
  њ: 'nj',
  џ: 'dž',
};

const inLatin = (text: string): string =>
  text.replace(/[\u0400-\u04FF]/g, (letter) => {
    const small = letter.toLowerCase();
    const latin = LETTERS[small] ?? letter;
    return letter === small ? latin : latin[0]!.toUpperCase() + latin.slice(1);
  });

/** The kit writes Serbian in Cyrillic letters, the application in Latin ones. */
export default JSON.parse(JSON.stringify(kit), (_key, value: unknown) => (typeof value === 'string' ? inLatin(value) : value)) as typeof kit;
