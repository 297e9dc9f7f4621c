import { readFileSync } from 'node:fs';
import { appendFile, realpath, rm } from 'node:fs/promises';
import { dirname, join, parse } from 'node:path';
import { checkFileName, isRefusedName } from '../common/fileNames';
import { MESSAGING_FOLDERS, type MessagingFolder } from '../common/files';

const FOLDERS: readonly string[] = Object.values(MESSAGING_FOLDERS);

/** What messaging may do with which files: those in its folders are its own, of others it reads what the person has picked. */
export class FileAccess {
  readonly #userData: string;
  /** Holds the picked paths, one a line in JSON: what was sent from there can be sent again after a restart. */
  readonly #notes: string;
  #picked?: Set<string>;
  /** Where the person wants something saved. */
  readonly #places = new Set<string>();

  constructor(userData: string) {
    this.#userData = userData;
    this.#notes = join(userData, 'picked-files');
  }

  folder(folder: MessagingFolder): string {
    if (!FOLDERS.includes(folder)) throw new Error('There is no such folder');
    return join(this.#userData, folder);
  }

  checkName(name: string): string {
    const checked = checkFileName(name);
    if (isRefusedName(checked) || (name && name !== checked)) throw new Error('A file may not have such a name');
    return checked;
  }

  /** Fails for everything that isn't directly in one of the folders, also where a link leads out of it. */
  async own(path: string): Promise<string> {
    const folder = await realpath(dirname(path));
    const folders = await Promise.all(FOLDERS.map((each) => realpath(join(this.#userData, each)).catch(() => undefined)));
    if (!folders.includes(folder)) throw new Error('The file is in none of the messaging folders');
    return join(folder, parse(path).base);
  }

  /** Fails for what is neither messaging's nor picked. */
  async readable(path: string): Promise<string> {
    return this.#allPicked().has(path) ? path : this.own(path);
  }

  async pick(paths: readonly string[]): Promise<void> {
    const picked = this.#allPicked();
    const fresh = paths.filter((path) => path && !picked.has(path));
    if (!fresh.length) return;
    for (const path of fresh) picked.add(path);
    await appendFile(this.#notes, fresh.map((path) => `${JSON.stringify(path)}\n`).join(''), { mode: 0o600 });
  }

  /** The system's dialog has left an empty file there, which nobody may take for the one to come. */
  async offerPlace(path: string): Promise<void> {
    await rm(path, { force: true });
    this.#places.add(path);
    await this.pick([path]);
  }

  /** One file may be written to a place that the person has chosen. */
  takePlace(path: string): void {
    if (!this.#places.delete(path)) throw new Error('The person has chosen no such place');
  }

  #allPicked(): Set<string> {
    this.#picked ??= new Set(readLines(this.#notes));
    return this.#picked;
  }
}

function readLines(file: string): string[] {
  let text = '';
  try {
    text = readFileSync(file, 'utf8');
  } catch {
    // Nothing was picked yet.
  }
  return text.split('\n').flatMap((line) => {
    try {
      return [JSON.parse(line) as string];
    } catch {
      // The end, or a line that was cut off.
      return [];
    }
  });
}
