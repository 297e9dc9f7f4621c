import { appendFileSync, existsSync, mkdirSync, renameSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { LOG_LINES, type FileOutput, type LogLimits } from '../common/logger';
import type { Messages } from '@/platform/runtime/main/types';

/** Lines wait this long for company, in milliseconds. */
const PAUSE = 50;

/**
 * The one writer of the log files. A file that has reached its limit becomes "name.old.log"; where more than one is kept, the
 * one before becomes "name.old2.log". A log that can't be written never disturbs the application.
 */
export class LogFiles {
  private readonly waiting = new Map<string, { lines: string[]; limits: LogLimits }>();
  private timer?: NodeJS.Timeout;
  private failed = false;

  constructor(private readonly folder: string) {
    if (!existsSync(folder)) this.attempt(() => mkdirSync(folder));
    process.once('exit', () => this.flush());
  }

  readonly write: FileOutput = (file, line, limits) => {
    const waiting = this.waiting.get(file);
    if (waiting) waiting.lines.push(line);
    else this.waiting.set(file, { lines: [line], limits });
    this.timer ??= setTimeout(() => this.flush(), PAUSE).unref();
  };

  /** Takes the lines of the pages. The file's name comes from there and must stay in the folder. */
  receive(messages: Messages): void {
    messages.on(LOG_LINES, (_sender, batches) => {
      for (const { file, text, limits } of batches) {
        if (/^[\w-]+$/.test(file)) this.write(file, String(text), limits);
      }
    });
  }

  flush(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    const waiting = [...this.waiting];
    this.waiting.clear();
    for (const [file, { lines, limits }] of waiting) this.attempt(() => this.append(file, lines, limits));
  }

  private append(file: string, lines: string[], { maxSize, backups }: LogLimits): void {
    const path = join(this.folder, `${file}.log`);
    let size = statSync(path, { throwIfNoEntry: false })?.size ?? 0;
    let text = '';
    for (const whole of lines) {
      // No character takes more than three bytes.
      const line = `${whole.length * 3 < maxSize ? whole : whole.slice(0, Math.floor(maxSize / 3) - 1)}\n`;
      const bytes = Buffer.byteLength(line);
      if (size > 0 && size + bytes > maxSize) {
        if (text) appendFileSync(path, text);
        this.putAside(file, backups);
        text = '';
        size = 0;
      }
      text += line;
      size += bytes;
    }
    appendFileSync(path, text);
  }

  private putAside(file: string, backups: number): void {
    const path = (age: number) => join(this.folder, `${file}${['', '.old'][age] ?? `.old${age}`}.log`);
    let oldest = 1;
    while (oldest < backups && existsSync(path(oldest))) oldest++;
    for (let age = oldest; age > 0; age--) renameSync(path(age - 1), path(age));
  }

  /** Says once that the log fails. */
  private attempt(step: () => void): void {
    try {
      step();
      this.failed = false;
    } catch (error) {
      if (!this.failed) console.error('The log could not be written:', error);
      this.failed = true;
    }
  }
}
