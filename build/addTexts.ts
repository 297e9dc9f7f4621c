/**
 * Writes texts into the catalogues of all languages: `npx jiti build/addTexts.ts FILE.json`, with a file like
 *
 *     {
 *       "folder": "src/im/langs",
 *       "after": "OV_Contact_Remarks",
 *       "texts": { "OV_Contact_New": { "en_US": "New", "zh_CN": "新", … } }
 *     }
 *
 * New keys come behind the key `after` and need every language; `en_GB` only where it writes otherwise. A key that exists
 * stays where it is, and gets the texts that are named.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

interface Order {
  folder: string;
  after?: string;
  texts: Record<string, Record<string, string>>;
}

/** They show another language's text where they have none. */
const OPTIONAL = ['en_GB', 'zz_ZX'];

const { folder, after, texts } = JSON.parse(readFileSync(process.argv[2]!, 'utf8')) as Order;
const catalogues = new Map(
  readdirSync(folder)
    .filter((name) => name.endsWith('.json'))
    .map((name) => [name.slice(0, -5), JSON.parse(readFileSync(join(folder, name), 'utf8')) as Record<string, string>]),
);
const known = catalogues.get('en_US')!;

const problems = Object.entries(texts).flatMap(([key, byLanguage]) => [
  ...Object.keys(byLanguage).filter((language) => !catalogues.has(language)).map((language) => `${key}: no language is called ${language}`),
  ...(key in known ? [] : [...catalogues.keys()].filter((language) => !OPTIONAL.includes(language) && !byLanguage[language]).map((language) => `${key}: ${language} is missing`)),
]);
if (Object.keys(texts).some((key) => !(key in known)) && !(after && after in known)) problems.push('"after" has to name a key of this folder');
if (problems.length) {
  console.error(problems.join('\n'));
  process.exit(1);
}

for (const [language, catalogue] of catalogues) {
  const given = Object.entries(texts).flatMap(([key, { [language]: text }]) => (text === undefined ? [] : [[key, text] as const]));
  if (!given.length) continue;
  const rows = Object.entries(catalogue).map(([key, text]) => [key, texts[key]?.[language] ?? text] as const);
  const added = given.filter(([key]) => !(key in catalogue));
  // A language that lacks the key before has it at its end.
  const place = rows.findIndex(([key]) => key === after) + 1 || rows.length;
  rows.splice(place, 0, ...added);
  writeFileSync(join(folder, `${language}.json`), `${JSON.stringify(Object.fromEntries(rows), null, 2)}\n`);
}
console.log(`${Object.keys(texts).length} texts written into ${folder}`);
