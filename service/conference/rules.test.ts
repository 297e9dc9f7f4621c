import Database from 'better-sqlite3-multiple-ciphers';
import { expect, test } from 'vitest';
import { Rules } from './rules';

test('rules that an earlier service has stored get what they lack', () => {
  const database = new Database(':memory:');
  database.exec("CREATE TABLE conference (conference_id TEXT PRIMARY KEY); INSERT INTO conference VALUES ('old'), ('new')");
  const rules = new Rules(database, () => undefined);
  database.exec(`INSERT INTO conference_rules VALUES ('old', '{"lock":1}')`);
  expect(rules.of('old')).toEqual({ ...rules.of('new'), lock: 1 });
});
