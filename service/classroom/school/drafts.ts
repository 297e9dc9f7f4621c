import type { Database } from 'better-sqlite3-multiple-ciphers';
import { asFields, insertInto } from '../../record/database';

/** Milliseconds that a draft lives after its last change. */
const LIFE = 7 * 24 * 60 * 60_000;

interface Draft {
  id: string;
  ownerId: string;
  changedAt: number;
  /** What its tutor has in mind, as they sent it: it need not fit yet. */
  content: object;
  /** What it has become, once it is published. */
  courseId: string | null;
}

type Row = Omit<Draft, 'content'> & { content: string };

const COLUMNS: Record<keyof Draft, string> = {
  id: 'id',
  ownerId: 'owner_id',
  changedAt: 'changed_at',
  content: 'content',
  courseId: 'course_id',
};

const SELECT = `SELECT ${asFields(COLUMNS)} FROM draft`;
const SAVE = `${insertInto('draft', COLUMNS)}
  ON CONFLICT (id) DO UPDATE SET ${Object.values(COLUMNS).map((column) => `${column} = excluded.${column}`).join(', ')}`;

const toDraft = (row: Row): Draft => ({ ...row, content: JSON.parse(row.content) as object });

/**
 * Courses that are being prepared. Each belongs to one person. One that is published stays for as long as its course is there, so
 * that nobody publishes it twice.
 */
export class Drafts {
  readonly #database: Database;

  constructor(database: Database) {
    this.#database = database;
  }

  /** Those that aren't published yet, oldest first. */
  of(ownerId: string): Draft[] {
    this.#database.prepare('DELETE FROM draft WHERE course_id IS NULL AND changed_at < ?').run(Date.now() - LIFE);
    return this.#database
      .prepare<[string], Row>(`${SELECT} WHERE owner_id = ? AND course_id IS NULL ORDER BY rowid`)
      .all(ownerId)
      .map(toDraft);
  }

  get(id: string): Draft | undefined {
    const row = this.#database.prepare<[string], Row>(`${SELECT} WHERE id = ?`).get(id);
    return row && toDraft(row);
  }

  save(draft: Omit<Draft, 'changedAt'>): void {
    this.#database.prepare(SAVE).run({ ...draft, changedAt: Date.now(), content: JSON.stringify(draft.content) });
  }

  remove(id: string): void {
    this.#database.prepare('DELETE FROM draft WHERE id = ?').run(id);
  }
}
