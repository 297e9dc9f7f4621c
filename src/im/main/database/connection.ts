import Driver from 'better-sqlite3-multiple-ciphers';
import type { Value } from '../../common/databaseRecords';
import { TABLE_KEYS, TABLES, type Table } from '../../common/databaseTables';
import { safeName } from '../../common/fileNames';

/**
 * The partial ones are small, for rows that are looked for in a whole history; a query uses one only when it repeats
 * the condition word for word.
 */
const INDEXES = [
  'message_page ON t_message (user_id, seq)',
  'message_id ON t_message (msg_id)',
  'message_sending ON t_message (msg_id) WHERE send_msg_status = 1',
  'message_draft ON t_message (user_id) WHERE msg_status = 3',
  'message_cipher ON t_message (user_id) WHERE msg_content_type = 19',
  'message_notification ON t_message (msg_content) WHERE msg_content_type = 5',
  'message_tip ON t_message (user_id, send_msg_status) WHERE send_msg_status > 3',
  'conversation_message ON t_conversation (msg_id)',
  'member_user ON t_group_member (user_id)',
];

/** New friends' first messages were once stored without an id, so that what happened to one happened to all. */
const NAME_GREETINGS = `
  UPDATE t_conversation SET msg_id = greeting.id
    FROM (SELECT user_id, 'greeting-' || MAX(_id) AS id FROM t_message WHERE msg_id = '' GROUP BY user_id) AS greeting
    WHERE t_conversation.user_id = greeting.user_id AND msg_id = '';
  UPDATE t_message SET msg_id = 'greeting-' || _id WHERE msg_id = '';`;

/** One open database. Everything runs at once, so what stands in one function is never interleaved with another's. */
export class Connection {
  private readonly statements = new Map<string, Driver.Statement>();

  private constructor(private readonly driver: Driver.Database) {}

  /** Opens a file with its key, or a database in memory where there is none, and brings its tables up to date. */
  static open(path: string, secret?: string): Connection {
    const driver = new Driver(secret ? path : ':memory:');
    try {
      if (secret) {
        // The form of every stored database. The driver takes these settings before the key only.
        driver.pragma("cipher = 'sqlcipher'");
        driver.pragma('legacy = 3');
        driver.pragma(`key = '${secret}'`);
        driver.pragma('journal_mode = WAL');
        driver.pragma('synchronous = NORMAL');
        // Pages of this form are small: by default the log would be copied back with every megabyte.
        driver.pragma('wal_autocheckpoint = 16000');
        driver.pragma('cache_size = -32000');
      }
      driver.function('safe_name', { deterministic: true }, (name) => (typeof name === 'string' ? safeName(name) : name));
      const connection = new Connection(driver);
      connection.transaction(() => connection.migrate());
      connection.nameGreetings();
      return connection;
    } catch (error) {
      driver.close();
      throw error;
    }
  }

  run(sql: string, ...values: Value[]): void {
    this.prepare(sql).run(values.map(bindable));
  }

  all<R>(sql: string, ...values: Value[]): R[] {
    return this.prepare(sql).all(values.map(bindable)) as R[];
  }

  transaction(work: () => void): void {
    this.driver.transaction(work)();
  }

  close(): void {
    this.driver.close();
  }

  private prepare(sql: string): Driver.Statement {
    let statement = this.statements.get(sql);
    if (!statement) {
      statement = this.driver.prepare(sql);
      this.statements.set(sql, statement);
    }
    return statement;
  }

  private nameGreetings(): void {
    try {
      this.transaction(() => void this.driver.exec(NAME_GREETINGS));
    } catch {
      // What is damaged shows when it takes no more messages. Until then it can be read.
    }
  }

  private migrate(): void {
    for (const table of Object.keys(TABLES) as Table[]) {
      const columns = Object.entries(TABLES[table]).map((column) => column.join(' '));
      const stored = this.driver.pragma(`table_info(${table})`) as { name: string }[];
      if (stored.length === 0) {
        const key = TABLE_KEYS[table];
        this.driver.exec(`CREATE TABLE IF NOT EXISTS ${table} (${[...columns, ...(key ? [key] : [])].join(', ')})`);
        continue;
      }
      const names = new Set(stored.map(({ name }) => name.toLowerCase()));
      Object.keys(TABLES[table]).forEach((name, at) => {
        if (!names.has(name.toLowerCase())) this.driver.exec(`ALTER TABLE ${table} ADD COLUMN ${columns[at]}`);
      });
    }
    for (const index of INDEXES) this.driver.exec(`CREATE INDEX IF NOT EXISTS ${index}`);
  }
}

/** The driver binds every number as a fraction, which a text column would keep as "5.0". */
function bindable(value: Value): string | number | bigint | null {
  switch (typeof value) {
    case 'number':
      return Number.isSafeInteger(value) ? BigInt(value) : value;
    case 'boolean':
      return value ? 1n : 0n;
    case 'object':
      // Servers and other clients decide what a field holds. A record in place of a text must not fail a whole batch.
      return value && JSON.stringify(value);
    default:
      return value ?? null;
  }
}
