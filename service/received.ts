import { readdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Database } from 'better-sqlite3-multiple-ciphers';
import type { FastifyPluginCallback } from 'fastify';
import { sameSecret } from '@/platform/runtime/main/sameSecret';
import { Folder } from './folder';
import { escapeHtml, sendPage } from './pages/page';
import { applySchema } from './record/schema';

/** What clients send so that somebody may look at it. */
export type ReceivedKind = 'crash' | 'usage' | 'log' | 'feedback' | 'complaint';

export interface ReceivedEntry {
  entry: number;
  /** Milliseconds since 1970. */
  time: number;
  fields: Record<string, unknown>;
  hasFile: boolean;
}

/** Older ones make room. */
const KEPT: Record<ReceivedKind, number> = { crash: 50, usage: 2000, log: 20, feedback: 500, complaint: 200 };

const SCHEMA = `CREATE TABLE IF NOT EXISTS received (
  entry INTEGER PRIMARY KEY, kind TEXT NOT NULL, time INTEGER NOT NULL, fields TEXT NOT NULL, file BLOB
);
CREATE INDEX IF NOT EXISTS received_kind ON received (kind, entry)`;

/** Keeps crash reports, usage records, logs, feedback and what people complain about. */
export class Received {
  readonly #database: Database;
  readonly #folder: Folder;

  /** Without `dataDir` large files go with the service. */
  constructor(database: Database, dataDir?: string) {
    this.#database = database;
    this.#folder = new Folder('received', dataDir);
    applySchema(database, SCHEMA);
    if (!dataDir) return;
    // What was on its way when the last service was killed has no entry.
    const files = database.prepare<[], string>("SELECT file FROM received WHERE typeof(file) = 'text'").pluck().all();
    for (const name of readdirSync(this.#folder.path)) if (!files.includes(name)) rmSync(this.pathOf(name));
  }

  /** Where a large file is written before it is added. */
  pathOf(name: string): string {
    return join(this.#folder.path, name);
  }

  /** `file`: its bytes, or the name of a large one. */
  add(kind: ReceivedKind, fields: Record<string, unknown>, file?: Uint8Array | string): void {
    this.#database
      .prepare('INSERT INTO received (kind, time, fields, file) VALUES (?, ?, ?, ?)')
      .run(kind, Date.now(), JSON.stringify(fields), file ?? null);
    const gone = this.#database
      .prepare<[string, string, number], string | null>(
        `DELETE FROM received WHERE kind = ? AND entry <= (SELECT entry FROM received WHERE kind = ? ORDER BY entry DESC LIMIT 1 OFFSET ?)
         RETURNING iif(typeof(file) = 'text', file, NULL)`,
      )
      .pluck()
      .all(kind, kind, KEPT[kind]);
    for (const name of gone) if (name) rmSync(this.pathOf(name), { force: true });
  }

  /** In the order of their coming. */
  list(kind: ReceivedKind): ReceivedEntry[] {
    const rows = this.#database
      .prepare<[string], { entry: number; time: number; fields: string; hasFile: number }>(
        'SELECT entry, time, fields, file IS NOT NULL AS hasFile FROM received WHERE kind = ? ORDER BY entry',
      )
      .all(kind);
    return rows.map(({ fields, hasFile, ...row }) => ({
      ...row,
      fields: JSON.parse(fields) as ReceivedEntry['fields'],
      hasFile: Boolean(hasFile),
    }));
  }

  file(entry: number): Buffer | undefined {
    const file = this.#database.prepare<[number], Buffer | string | null>('SELECT file FROM received WHERE entry = ?').pluck().get(entry);
    return typeof file === 'string' ? readFileSync(this.pathOf(file)) : (file ?? undefined);
  }

  close(): void {
    this.#folder.close();
  }
}

const TITLES: Record<ReceivedKind, string> = {
  complaint: 'Reported lessons',
  feedback: 'Feedback',
  log: 'Logs',
  crash: 'Crash reports',
  usage: 'Usage records',
};

/** The file of the service's folder with the password of /received. */
export const RECEIVED_KEY = 'received.key';

/** Shows what has come to whoever looks after the service: /received. */
export const receivedServer =
  (received: Received, key: string): FastifyPluginCallback =>
  (app, _options, done) => {
    const expected = `Basic ${Buffer.from(`:${key}`).toString('base64')}`;
    app.addHook('onRequest', ({ headers }, reply, next) => {
      if (sameSecret(headers.authorization ?? '', expected)) return next();
      void reply
        .code(401)
        .header('www-authenticate', 'Basic realm="What clients have sent"')
        .send(`The password is in the file ${RECEIVED_KEY} of the service's folder. There is no user name.`);
    });
    app.get('/received', (_request, reply) => {
      const sections = Object.entries(TITLES).map(([kind, title]) => {
        const entries = received.list(kind as ReceivedKind).reverse();
        const items = entries.map(({ entry, time, fields, hasFile }) => {
          const link = hasFile ? ` <a href="/received/${entry}">file</a>` : '';
          return `<li>${new Date(time).toISOString()}${link}<pre>${escapeHtml(JSON.stringify(fields, undefined, 1))}</pre></li>`;
        });
        return `<h2>${title}: ${entries.length}</h2><ul>${items.join('\n')}</ul>`;
      });
      const body = `<main class="text"><h1>What clients have sent</h1>${sections.join('\n')}</main>`;
      return sendPage(reply, { language: 'en_US', title: 'What clients have sent', body });
    });
    app.get<{ Params: { entry: string } }>('/received/:entry', (request, reply) => {
      const file = received.file(Number(request.params.entry));
      if (!file) return reply.callNotFound();
      return reply.type('application/octet-stream').header('content-disposition', 'attachment').send(file);
    });
    done();
  };
