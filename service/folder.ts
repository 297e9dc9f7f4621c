import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** A folder for a server's files, there from the first use on. */
export class Folder {
  #path?: string;

  /** Without `dataDir` the folder goes with the service. */
  constructor(
    private readonly name: string,
    private readonly dataDir?: string,
  ) {}

  get path(): string {
    if (this.#path) return this.#path;
    if (!this.dataDir) return (this.#path = mkdtempSync(join(tmpdir(), `orvane-${this.name}-`)));
    const path = join(this.dataDir, this.name);
    mkdirSync(path, { recursive: true, mode: 0o700 });
    return (this.#path = path);
  }

  /** Takes away everything in it. */
  empty(): void {
    rmSync(this.path, { recursive: true });
    this.#path = undefined;
  }

  close(): void {
    if (!this.dataDir && this.#path) rmSync(this.#path, { recursive: true, force: true });
  }
}
