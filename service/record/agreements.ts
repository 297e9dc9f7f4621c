import type { Database } from 'better-sqlite3-multiple-ciphers';

/** One document for one country, as a person agrees to it. */
export interface AgreementKey {
  agrType: number;
  branchId: number;
  country: string;
}

export interface Signature extends AgreementKey {
  language: string;
  /** The document has changed since. */
  needSign: boolean;
}

/** Who agreed to which version of which document. Every document begins with version 1. */
export class Agreements {
  readonly #database: Database;

  constructor(database: Database) {
    this.#database = database;
  }

  signature(userId: string, { agrType, branchId, country }: AgreementKey): Signature | undefined {
    const row = this.#database
      .prepare<[string, number, number, string], { language: string; outdated: number }>(
        `SELECT language, signature.version < COALESCE(agreement.version, 1) AS outdated
         FROM signature LEFT JOIN agreement USING (type)
         WHERE user_id = ? AND type = ? AND branch = ? AND country = ?`,
      )
      .get(userId, agrType, branchId, country);
    return row && { agrType, branchId, country, language: row.language, needSign: row.outdated === 1 };
  }

  sign(userId: string, { agrType, branchId, country }: AgreementKey, language: string): void {
    this.#database
      .prepare(
        `INSERT OR REPLACE INTO signature (user_id, type, branch, country, language, version)
         VALUES (?, ?, ?, ?, ?, COALESCE((SELECT version FROM agreement WHERE type = ?), 1))`,
      )
      .run(userId, agrType, branchId, country, language, agrType);
  }

  /** A new version of the document: everybody is asked again. */
  renew(agrType: number): void {
    this.#database
      .prepare(
        'INSERT INTO agreement (type, version) VALUES (?, 2) ON CONFLICT (type) DO UPDATE SET version = version + 1',
      )
      .run(agrType);
  }
}
