import { existsSync } from 'node:fs';
import { mkdir, rm, writeFile } from 'node:fs/promises';
import type { Worker } from 'node:worker_threads';
import { scopedLogger } from '@/framework/common/logger';
import type { DatabaseState } from '../../common/database';
import type { Id } from '../../common/databaseRecords';
import { settleKey, type KeyOptions } from './databaseKey';
import { databasePath, putDatabaseAside } from './files';
import type { Functions } from './protocol';
import { builtThread, DatabaseThread } from './thread';

const log = scopedLogger('database/init', 'imsns');

export interface DatabaseOptions extends KeyOptions {
  /** Starts the thread from elsewhere than the built program. */
  startThread?(): Worker;
  /** Country and site of the signed-in user. */
  ownSite(): { countryCode?: string; siteId?: number };
}

type Result<K extends keyof Functions> = Awaited<ReturnType<Functions[K]>>;

/** What a closed database is opened with again. */
interface Opened {
  path: string;
  secret?: string;
  state: DatabaseState;
}

/** The one connection to the signed-in user's database, and the order in which it is opened, used and closed. */
export class DatabaseHost {
  private thread?: DatabaseThread;
  private last?: Opened;
  /** The open database, or the one being opened. */
  private current?: Promise<DatabaseState>;
  private lastStep: Promise<unknown> = Promise.resolve();

  constructor(private readonly options: DatabaseOptions) {}

  init(userId?: Id): Promise<DatabaseState> {
    return userId === undefined || userId === null
      ? this.ready()
      : this.begin(async () => {
          await this.thread?.call('close');
          this.last = undefined;
          this.last = await this.openFor(String(userId));
          return this.last.state;
        });
  }

  async close(): Promise<void> {
    this.current = undefined;
    await this.step(async () => {
      await this.thread?.call('close');
    });
  }

  async call<K extends keyof Functions>(name: K, ...args: Parameters<Functions[K]>): Promise<Result<K>> {
    const opened = this.ready();
    await opened;
    // The next user's database must not get what was meant for this one.
    if (this.current !== opened) throw new Error('The message database was closed meanwhile');
    try {
      return (await this.running().call(name, ...args)) as Result<K>;
    } catch (error) {
      if (this.last && isDamage(error) && !isReading(name)) await writeFile(damageMark(this.last.path), '');
      throw error;
    }
  }

  async end(): Promise<void> {
    await this.close();
    await this.thread?.end();
  }

  private ready(): Promise<DatabaseState> {
    return (
      this.current ??
      this.begin(async () => {
        if (!this.last) throw new Error('database file path is required');
        await this.running().call('open', this.last.path, this.last.secret);
        return this.last.state;
      })
    );
  }

  private begin(work: () => Promise<DatabaseState>): Promise<DatabaseState> {
    const opening = this.step(work);
    this.current = opening;
    // After a failure the next call tries again.
    opening.catch(() => {
      if (this.current === opening) this.current = undefined;
    });
    return opening;
  }

  /** Openings and closings run one after another, in the order in which they were asked for. */
  private step<T>(work: () => Promise<T>): Promise<T> {
    const next = this.lastStep.then(work);
    this.lastStep = next.catch(() => undefined);
    return next;
  }

  private async openFor(userId: string): Promise<Opened> {
    const path = databasePath(this.options.folder, userId);
    await mkdir(this.options.folder, { recursive: true });
    const { secret, putAside } = await settleKey(this.options, userId);
    try {
      if (!(await this.openFile(path, secret))) {
        const aside = await putDatabaseAside(path);
        if (aside) putAside.push(aside);
        await rm(damageMark(path), { force: true });
        await this.running().call('open', path, secret);
      }
    } catch (error) {
      log.info('DB file is init fail', error);
      throw error;
    }
    log.info('DB file is init success');
    if (!secret) log.warn('There is no key: the messages of this session are kept in memory only');
    if (putAside.length > 0) log.warn('Files that could not be read were put aside:', putAside);
    return { path, secret, state: { stored: Boolean(secret), putAside } };
  }

  /** Tries twice, and says no where the file is damaged or has another key. */
  private async openFile(path: string, secret?: string): Promise<boolean> {
    if (secret && existsSync(damageMark(path))) return false;
    for (let attempt = 1; attempt <= 2; attempt++) {
      try {
        await this.running().call('open', path, secret);
        return true;
      } catch (error) {
        if (!isDamage(error)) throw error;
        log.error('The database can not be read', error);
      }
    }
    return false;
  }

  private running(): DatabaseThread {
    if (!this.thread) {
      const thread = new DatabaseThread((this.options.startThread ?? builtThread)(), () => {
        if (this.thread !== thread) return;
        this.thread = undefined;
        this.current = undefined;
      });
      this.thread = thread;
    }
    return this.thread;
  }
}

function isDamage(error: unknown): boolean {
  return /^SQLITE_(NOTADB|CORRUPT)/.test(String((error as { code?: string }).code));
}

function isReading(name: keyof Functions): boolean {
  return /^(query|count|get)/.test(name);
}

/**
 * Damage in the middle of a file shows only when that place is used. A database that can't take a message any more gets
 * this file beside it and is put aside at the next opening; one that only can't show some old ones goes on.
 */
function damageMark(path: string): string {
  return `${path}.damaged`;
}
