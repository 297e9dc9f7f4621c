import { createReadStream, type ReadStream } from 'node:fs';
import { link, mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { randomUUID } from 'node:crypto';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Database } from 'better-sqlite3-multiple-ciphers';

const SCHEMA = `CREATE TABLE IF NOT EXISTS mts_file (
  id TEXT PRIMARY KEY,
  sender_id TEXT NOT NULL,
  receiver_id TEXT NOT NULL,
  is_group INTEGER NOT NULL,
  is_encrypted INTEGER NOT NULL,
  size INTEGER NOT NULL,
  expired INTEGER NOT NULL DEFAULT 0,
  questions INTEGER NOT NULL DEFAULT 0
)`;

export interface StoredFile {
  id: string;
  senderId: string;
  /** A person, or a group. */
  receiverId: string;
  isGroup: boolean;
  isEncrypted: boolean;
  size: number;
  expired: boolean;
}

/** The files of chats: their bytes in a folder, whom they are for in the database. */
export class StoredFiles {
  readonly #database: Database;
  readonly #dataDir?: string;
  #folder?: Promise<string>;

  /** Without a folder the files go with the service. */
  constructor(database: Database, dataDir?: string) {
    this.#database = database;
    this.#dataDir = dataDir;
    database.exec(SCHEMA);
  }

  async add(file: Omit<StoredFile, 'id' | 'size' | 'expired'>, content: Uint8Array): Promise<string> {
    const id = randomUUID();
    await writeFile(join(await this.#open(), id), content);
    this.#note(id, { ...file, size: content.length });
    return id;
  }

  /** The same bytes for others, under a name of its own. */
  async share(id: string, file: Omit<StoredFile, 'id' | 'expired'>): Promise<string> {
    const folder = await this.#open();
    const shared = randomUUID();
    await link(join(folder, id), join(folder, shared));
    this.#note(shared, file);
    return shared;
  }

  get(id: string): StoredFile | undefined {
    const row = this.#database
      .prepare<[string], Omit<StoredFile, 'isGroup' | 'isEncrypted' | 'expired'> & Record<'isGroup' | 'isEncrypted' | 'expired', number>>(
        `SELECT id, sender_id AS senderId, receiver_id AS receiverId, is_group AS isGroup, is_encrypted AS isEncrypted,
           size, expired FROM mts_file WHERE id = ?`,
      )
      .get(id);
    return row && { ...row, isGroup: row.isGroup === 1, isEncrypted: row.isEncrypted === 1, expired: row.expired === 1 };
  }

  async read(id: string): Promise<ReadStream> {
    return createReadStream(join(await this.#open(), id));
  }

  /** Counts a question about the file's review; how many there were before. */
  askedBefore(id: string): number {
    return this.#database
      .prepare<[string], number>('UPDATE mts_file SET questions = questions + 1 WHERE id = ? RETURNING questions - 1')
      .pluck()
      .get(id)!;
  }

  /** Everything that is here now can't be had any more. */
  async expireAll(): Promise<void> {
    this.#database.exec('UPDATE mts_file SET expired = 1');
    await rm(await this.#open(), { recursive: true });
    this.#folder = undefined;
  }

  async close(): Promise<void> {
    if (!this.#dataDir && this.#folder) await rm(await this.#folder, { recursive: true, force: true });
  }

  #note(id: string, file: Omit<StoredFile, 'id' | 'expired'>): void {
    this.#database
      .prepare(
        `INSERT INTO mts_file (id, sender_id, receiver_id, is_group, is_encrypted, size)
         VALUES (?, ?, ?, ?, ?, ?)`,
      )
      .run(id, file.senderId, file.receiverId, Number(file.isGroup), Number(file.isEncrypted), file.size);
  }

  #open(): Promise<string> {
    this.#folder ??= this.#dataDir
      ? mkdir(join(this.#dataDir, 'files'), { recursive: true, mode: 0o700 }).then(() => join(this.#dataDir!, 'files'))
      : mkdtemp(join(tmpdir(), 'orvane-files-'));
    return this.#folder;
  }
}
