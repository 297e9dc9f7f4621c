import type { Database } from 'better-sqlite3-multiple-ciphers';

/** Name and lines of each table. */
const TABLES = /CREATE TABLE IF NOT EXISTS (\w+) \((.*?)\)(?: WITHOUT ROWID)?(?:;|$)/gs;
const COMMAS = /,(?![^(]*\))/;
/** Begins with a word in capitals, as no column does. */
const CONSTRAINT = /^[A-Z]/;

/**
 * Makes the tables, indexes and triggers that are missing, and the columns that an older record lacks. So a column that is
 * new in a table needs a default value, or may be NULL.
 */
export function applySchema(database: Database, schema: string): void {
  for (const [, table = '', lines = ''] of schema.matchAll(TABLES)) {
    const stored = database.pragma(`table_info(${table})`) as { name: string }[];
    if (!stored.length) continue;
    for (const column of lines.split(COMMAS).map((line) => line.trim())) {
      const isThere = CONSTRAINT.test(column) || stored.some(({ name }) => name === column.split(' ')[0]);
      if (!isThere) database.exec(`ALTER TABLE ${table} ADD COLUMN ${column}`);
    }
  }
  database.exec(schema);
}
