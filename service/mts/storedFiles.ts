import { createReadStream, type ReadStream } from 'node:fs';
import { link, writeFile } from 'node:fs/promises';
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import type { Database } from 'better-sqlite3-multiple-ciphers';
import { Folder } from '../folder';
import { applySchema } from '../record/schema';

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
  readonly #folder: Folder;

  /** Without `dataDir` the files go with the service. */
  constructor(database: Database, dataDir?: string) {
    this.#database = database;
    this.#folder = new Folder('files', dataDir);
    applySchema(database, SCHEMA);
  }

  async add(file: Omit<StoredFile, 'id' | 'size' | 'expired'>, content: Uint8Array): Promise<string> {
    const id = randomUUID();
    await writeFile(join(this.#folder.path, id), content);
    this.#note(id, { ...file, size: content.length });
    return id;
  }

  /** The same bytes for others, under a name of its own. */
  async share(id: string, file: Omit<StoredFile, 'id' | 'expired'>): Promise<string> {
    const folder = this.#folder.path;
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

  read(id: string): ReadStream {
    return createReadStream(join(this.#folder.path, id));
  }

  /** Counts a question about the file's review; how many there were before. */
  askedBefore(id: string): number {
    return this.#database
      .prepare<[string], number>('UPDATE mts_file SET questions = questions + 1 WHERE id = ? RETURNING questions - 1')
      .pluck()
      .get(id)!;
  }

  /** Everything that is here now can't be had any more. */
  expireAll(): void {
    this.#database.exec('UPDATE mts_file SET expired = 1');
    this.#folder.empty();
  }

  close(): void {
    this.#folder.close();
  }

  #note(id: string, file: Omit<StoredFile, 'id' | 'expired'>): void {
    this.#database
      .prepare(
        `INSERT INTO mts_file (id, sender_id, receiver_id, is_group, is_encrypted, size)
         VALUES (?, ?, ?, ?, ?, ?)`,
      )
      .run(id, file.senderId, file.receiverId, Number(file.isGroup), Number(file.isEncrypted), file.size);
  }
}
