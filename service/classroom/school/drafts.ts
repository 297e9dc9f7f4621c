import type { Database } from 'better-sqlite3-multiple-ciphers';

/** Milliseconds that a draft lives after its last change. */
const LIFE = 7 * 24 * 60 * 60_000;

/** What its tutor has in mind, as they sent it: it need not fit yet. */
interface Draft {
  id: string;
  content: object;
}

type Row = Omit<Draft, 'content'> & { content: string };

const toDraft = ({ id, content }: Row): Draft => ({ id, content: JSON.parse(content) as object });

/** Courses that are being prepared. Each belongs to one person. */
export class Drafts {
  readonly #database: Database;

  constructor(database: Database) {
    this.#database = database;
  }

  /** Oldest first. */
  of(ownerId: string): Draft[] {
    this.#database.prepare('DELETE FROM draft WHERE changed_at < ?').run(Date.now() - LIFE);
    return this.#database
      .prepare<[string], Row>('SELECT id, content FROM draft WHERE owner_id = ? ORDER BY rowid')
      .all(ownerId)
      .map(toDraft);
  }

  has(id: string): boolean {
    return this.#database.prepare('SELECT 1 FROM draft WHERE id = ?').get(id) !== undefined;
  }

  save(ownerId: string, id: string, content: object): void {
    this.#database
      .prepare(
        `INSERT INTO draft (id, owner_id, changed_at, content) VALUES (?, ?, ?, ?)
         ON CONFLICT (id) DO UPDATE SET changed_at = excluded.changed_at, content = excluded.content`,
      )
      .run(id, ownerId, Date.now(), JSON.stringify(content));
  }

  remove(id: string): void {
    this.#database.prepare('DELETE FROM draft WHERE id = ?').run(id);
  }
}
