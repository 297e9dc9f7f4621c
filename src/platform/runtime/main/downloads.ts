import { randomUUID } from 'node:crypto';
import { rmSync } from 'node:fs';
import { mkdir, readFile, rm } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, join } from 'node:path';
import type { Protocol } from 'devtools-protocol';
import { moveInto } from '../../files/main/freeFile';
import type { Session } from './devtools';
import type { RuntimeLog } from './types';

const DOWNLOAD = `function (address, name) {
  const link = document.createElement('a');
  link.href = address;
  link.download = name;
  link.click();
}`;

interface Question {
  address: string;
  answer(path?: string): void;
}

export interface DownloadOptions {
  /** For files that are still on their way. */
  folder: string;
  /** Nobody could be asked. */
  headless: boolean;
  log: RuntimeLog;
}

/**
 * What pages download goes to the person's Downloads folder, under a free name: the browser itself would overwrite what
 * is there. For a question where to save something, the browser shows the system's dialog.
 */
export class Downloads {
  readonly #questions = new Set<Question>();
  readonly #names = new Map<string, string>();
  readonly #asked = new Map<string, Question>();

  constructor(
    private readonly browser: Session,
    private readonly options: DownloadOptions,
  ) {
    // What an earlier run has left is of no use.
    rmSync(options.folder, { recursive: true, force: true });
    browser.on('Browser.downloadWillBegin', (download) => this.#begin(download));
    browser.on('Browser.downloadProgress', (progress) => this.#progress(progress));
    this.#saveUnasked();
  }

  /**
   * The place that the person chooses for a file of this name, where an empty one lies then, or what the page has at the address;
   * nothing when they cancel. The address tells which question a download belongs to.
   */
  async ask(page: Session, name: string, address = `data:application/octet-stream;question=${randomUUID()},`): Promise<string | undefined> {
    let answer!: Question['answer'];
    const answered = new Promise<string | undefined>((resolve) => (answer = resolve));
    const question = { address, answer };
    this.#questions.add(question);
    try {
      if (!this.options.headless) {
        await this.browser.send('Browser.setDownloadBehavior', { behavior: 'default', eventsEnabled: true });
      }
      await page.call(DOWNLOAD, address, name);
      return await answered;
    } finally {
      this.#questions.delete(question);
      if (!this.#questions.size) this.#saveUnasked();
    }
  }

  #saveUnasked(): void {
    const { folder: downloadPath } = this.options;
    this.browser.post('Browser.setDownloadBehavior', { behavior: 'allowAndName', downloadPath, eventsEnabled: true });
  }

  #begin({ guid, url, suggestedFilename }: Protocol.Browser.DownloadWillBeginEvent): void {
    this.#names.set(guid, suggestedFilename);
    const question = [...this.#questions].find(({ address }) => address === url);
    if (question) this.#asked.set(guid, question);
  }

  #progress({ guid, state, filePath }: Protocol.Browser.DownloadProgressEvent): void {
    if (state === 'inProgress') return;
    const name = this.#names.get(guid);
    const question = this.#asked.get(guid);
    this.#names.delete(guid);
    this.#asked.delete(guid);
    const isUnasked = filePath && basename(filePath) === guid;
    const saved = state === 'completed' && isUnasked && name ? this.#save(filePath, name) : undefined;
    const path = saved ?? Promise.resolve(state === 'completed' ? filePath : undefined);
    void path.then((place) => question?.answer(place));
  }

  async #save(from: string, name: string): Promise<string | undefined> {
    try {
      const folder = await findDownloads();
      await mkdir(folder, { recursive: true });
      return await moveInto(folder, basename(name), from);
    } catch (error) {
      this.options.log.error('A download could not be saved:', error);
      await rm(from, { force: true }).catch(() => undefined);
      return undefined;
    }
  }
}

/** Linux desktops name the folder in the person's language, and note which one it is. */
async function findDownloads(): Promise<string> {
  const notes = join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'user-dirs.dirs');
  const text = process.platform === 'linux' ? await readFile(notes, 'utf8').catch(() => '') : '';
  const named = /^XDG_DOWNLOAD_DIR="(.+)"$/m.exec(text)?.[1];
  return named?.replace(/^\$HOME/, () => homedir()) ?? join(homedir(), 'Downloads');
}
