import { spawn } from 'node:child_process';
import { json } from 'node:stream/consumers';
import type { Writable } from 'node:stream';
import type { LanguageCode } from '@/langs/languageList';
import { inAllLanguages, textsIn } from '../langs';
import { Lines } from '../lines';
import reader from './sheetReader.js?raw';

/** With these bytes every such file begins. */
const SIGNATURE = Buffer.from('D0CF11E0A1B11AE1', 'hex');
/** Characters. */
const COLUMN_WIDTH = 32;
/** Milliseconds that reading a sheet may take, on a busy machine, too. */
const PATIENCE = 30_000;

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

/** By person: their sheets, of which one is read after the other. */
const lines = new Lines();

/** The accounts in the first column; nothing for a file that is no sheet. */
export async function readAccounts(userId: string, file: File): Promise<string[] | undefined> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  if (!SIGNATURE.equals(bytes.subarray(0, SIGNATURE.length))) return undefined;
  const headings = inAllLanguages('sheet.account');
  const accounts = (await lines.take(userId, () => readFirstColumn(bytes)))?.map((account) => account.trim());
  return accounts && [...new Set(accounts)].filter((account) => account && !headings.includes(account));
}

/** In a process of its own: a few wrong bytes are enough to keep the library busy for ever, or to take all memory. */
async function readFirstColumn(bytes: Uint8Array): Promise<string[] | undefined> {
  const { default: text } = await import('@e965/xlsx/dist/xlsx.full.min.js?raw');
  const { stdin, stdout, stdio } = spawn(process.execPath, ['--max-old-space-size=500', '-'], {
    stdio: ['pipe', 'pipe', 'ignore', 'pipe'],
    timeout: PATIENCE,
  }).on('error', console.error);
  for (const [input, content] of [[stdin, `${text}\n${reader}`], [stdio[3] as Writable, bytes]] as const) {
    // It may end before it has read everything.
    input!.on('error', () => undefined).end(content);
  }
  return (json(stdout!) as Promise<string[]>).catch(() => undefined);
}
