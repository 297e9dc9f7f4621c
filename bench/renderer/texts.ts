// The engine is there, and idle.
import '@/langs/renderer';
import { showPage } from './page';

const FILES = import.meta.glob<Record<string, string>>('../../src/{,*/}langs/{en_US,zh_CN}.json', { import: 'default' });

/** Kept for as long as the page lives. */
const tables: Record<string, string>[] = [];

void showPage(async () => {
  tables.push(...(await Promise.all(Object.values(FILES).map((read) => read()))));
  return tables.length;
});
