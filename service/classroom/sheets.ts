import type { PageLanguage } from '../pages/page';

const HEADINGS: Record<PageLanguage, string> = {
  en: 'Phone number or email address',
  zh: '手机号或邮箱',
  ar: 'رقم الهاتف أو البريد الإلكتروني',
};

/** With these bytes every such file begins. */
const SIGNATURE = Buffer.from('D0CF11E0A1B11AE1', 'hex');
const MOST_ROWS = 1001;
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
export const makeTemplate = (language: PageLanguage): Promise<Buffer> => makeSheet([[HEADINGS[language]]]);

/** The accounts in the first column; nothing for a file that is no sheet. */
export async function readAccounts(file: File): Promise<string[] | undefined> {
  const bytes = Buffer.from(await file.arrayBuffer());
  if (!bytes.subarray(0, SIGNATURE.length).equals(SIGNATURE)) return undefined;
  const { read, utils } = await library();
  try {
    const { Sheets, SheetNames } = read(bytes, { sheetRows: MOST_ROWS });
    const rows = utils.sheet_to_json<unknown[]>(Sheets[SheetNames[0]!]!, { header: 1, raw: false });
    const accounts = rows.map(([account]) => String(account ?? '').trim());
    return [...new Set(accounts)].filter((account) => account && !Object.values(HEADINGS).includes(account));
  } catch {
    return undefined;
  }
}
