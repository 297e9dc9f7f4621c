import type { LanguageCode } from '@/langs/languageList';
import { inAllLanguages, textsIn } from '../langs';

/** With these bytes every such file begins. */
const SIGNATURE = Buffer.from('D0CF11E0A1B11AE1', 'hex');
/** Characters. */
const COLUMN_WIDTH = 32;

/** Large, and for a few requests only. */
const library = () => import('@e965/xlsx');

/** A file with one sheet. Its cells are texts, whatever they begin with. */
export async function makeSheet(rows: string[][]): Promise<Buffer> {
  const { utils, write } = await library();
  const sheet = utils.aoa_to_sheet(rows);
  sheet['!cols'] = rows[0]!.map(() => ({ wch: COLUMN_WIDTH }));
  return write(utils.book_new(sheet), { type: 'buffer', bookType: 'biff8' }) as Buffer;
}

/** An empty sheet to fill in with accounts. */
export const makeTemplate = (language: LanguageCode): Promise<Buffer> => makeSheet([[textsIn(language)['sheet.account']]]);

/** The accounts in the first column; nothing for a file that is no sheet. */
export async function readAccounts(file: File): Promise<string[] | undefined> {
  const bytes = Buffer.from(await file.arrayBuffer());
  if (!bytes.subarray(0, SIGNATURE.length).equals(SIGNATURE)) return undefined;
  const { read, utils } = await library();
  try {
    const { Sheets, SheetNames } = read(bytes);
    // Cells as they are, and not as they look: a long number would become "8.6138E+12".
    const rows = utils.sheet_to_json<unknown[]>(Sheets[SheetNames[0]!]!, { header: 1, raw: true });
    const headings = inAllLanguages('sheet.account');
    const accounts = rows.map(([account]) => String(account ?? '').trim());
    return [...new Set(accounts)].filter((account) => account && !headings.includes(account));
  } catch {
    return undefined;
  }
}
