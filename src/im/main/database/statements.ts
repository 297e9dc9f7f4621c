import type { Id, Value } from '../../common/databaseRecords';
import type { Column, Row, Table } from '../../common/databaseTables';
import type { Connection } from './connection';

/** The functions of a service as the database thread runs them: at once, with the connection first. */
export type Statements<S> = {
  [K in keyof S]: S[K] extends (...args: infer Args) => Promise<infer Result>
    ? (db: Connection, ...args: Args) => Result
    : never;
};

type Values<T extends Table> = { readonly [C in Column<T>]?: Value };

type Fields<T extends Table> = { readonly [C in Column<T>]?: string };

/** Adds a row with a record's fields in the columns that the list names for them. */
export function insert<T extends Table>(
  db: Connection,
  table: T,
  fields: Fields<T>,
  record: Readonly<Record<string, Value>>,
  otherwise = '',
): void {
  const columns = Object.keys(fields);
  const values = Object.values<string | undefined>(fields).map((field) => record[field!]);
  db.run(`INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')}) ${otherwise}`, ...values);
}

/** The same for a row that may be stored already: it keeps all other columns, but for those that it gets `anew`. */
export function save<T extends Table>(
  db: Connection,
  table: T,
  fields: Fields<T>,
  record: Readonly<Record<string, Value>>,
  anew: Column<T>[] = [],
): void {
  const changes = [...Object.keys(fields), ...anew].map((column) => `${column} = excluded.${column}`);
  insert(db, table, fields, record, `ON CONFLICT DO UPDATE SET ${changes.join(', ')}`);
}

export function update<T extends Table>(db: Connection, table: T, set: Values<T>, where: Values<T>): void {
  const changes = Object.keys(set).map((column) => `${column} = ?`).join(', ');
  db.run(`UPDATE ${table} SET ${changes} WHERE ${equal(where)}`, ...valuesOf(set), ...valuesOf(where));
}

export function remove<T extends Table>(db: Connection, table: T, where: Values<T>): void {
  db.run(`DELETE FROM ${table} WHERE ${equal(where)}`, ...valuesOf(where));
}

/** Reads these columns, or all; without a condition every row. */
export function select<T extends Table, C extends Column<T> = Column<T>>(
  db: Connection,
  table: T,
  columns: readonly C[] | '*',
  where?: Values<T>,
): Pick<Row<T>, C>[] {
  const list = columns === '*' ? '*' : columns.join(', ');
  return where
    ? db.all(`SELECT ${list} FROM ${table} WHERE ${equal(where)}`, ...valuesOf(where))
    : db.all(`SELECT ${list} FROM ${table}`);
}

/** For `IN (SELECT value FROM json_each(?))`: a list of any length as one bound value. */
export function idList(ids: readonly Id[]): string {
  return JSON.stringify(ids.map(String));
}

function equal(where: object): string {
  return Object.keys(where).map((column) => `${column} = ?`).join(' AND ');
}

function valuesOf(record: object): Value[] {
  return Object.values(record);
}
