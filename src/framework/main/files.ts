import { existsSync, readFileSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import { brokenName, replaceFile } from '@/platform/files/main/replaceFile';
import { isObject, setAt, type JsonObject } from '../common/keyPath';
import { scopedLogger } from '../common/logger';
import type { StoreType } from '../common/stores';

const log = scopedLogger('files');

/** A change that its file doesn't hold yet. The value is kept as it was when it was set. */
interface Task {
  keyPath: string;
  json: string;
}

/**
 * Reads and writes the settings files of one folder. A file is whole at every moment. Changes that come while it is
 * written go into the next writing together.
 */
export class FileHandler {
  private readonly isWriting = new Set<StoreType>();
  private readonly tasksList: Record<StoreType, Task[]> = { config: [], state: [] };
  private lastWrite: Record<StoreType, Promise<void>> = { config: Promise.resolve(), state: Promise.resolve() };

  constructor(private readonly folder: string) {}

  /** The file's content with the changes that still wait; an empty text when there is nothing to be read. */
  getFileItem(type: StoreType): JsonObject | '' {
    const tasks = this.tasksList[type];
    let content: JsonObject | '' = '';
    try {
      content = this.read(type);
    } catch (error) {
      log.error(`${this.pathOf(type)} could not be read; the defaults are used.`, error);
    }
    return content || tasks.length > 0 ? apply(tasks, content || {}) : '';
  }

  setFileItem(type: StoreType, keyPath: string, value: unknown): void {
    this.tasksList[type].push({ keyPath, json: JSON.stringify(value ?? null) });
    this.write(type);
  }

  /** Ends when every change up to now is in its file or has failed to get there. */
  async flush(): Promise<void> {
    this.write('config');
    this.write('state');
    await Promise.all(Object.values(this.lastWrite));
  }

  private write(type: StoreType): void {
    if (!this.isWriting.has(type)) this.lastWrite[type] = this.writeAll(type);
  }

  private async writeAll(type: StoreType): Promise<void> {
    const tasks = this.tasksList[type];
    this.isWriting.add(type);
    try {
      while (tasks.length > 0) {
        const count = tasks.length;
        if (existsSync(this.folder)) {
          await replaceFile(this.pathOf(type), JSON.stringify(apply(tasks, this.read(type) || {})));
        }
        tasks.splice(0, count);
      }
    } catch (error) {
      log.error(`${this.pathOf(type)} could not be written; the next change tries it again.`, error);
    }
    this.isWriting.delete(type);
  }

  private read(type: StoreType): JsonObject | '' {
    const path = this.pathOf(type);
    const text = existsSync(path) && readFileSync(path, 'utf8');
    if (!text) return '';
    const content = parseObject(text);
    if (content) return content;
    const aside = brokenName(path);
    renameSync(path, aside);
    log.error(`${path} held no readable settings. It is kept as ${aside}, and the defaults are used.`);
    return '';
  }

  private pathOf(type: StoreType): string {
    return join(this.folder, `${type}.json`);
  }
}

function parseObject(text: string): JsonObject | undefined {
  try {
    const content: unknown = JSON.parse(text);
    return isObject(content) && !Array.isArray(content) ? content : undefined;
  } catch {
    return undefined;
  }
}

function apply(tasks: readonly Task[], content: JsonObject): JsonObject {
  for (const { keyPath, json } of tasks) setAt(content, keyPath, JSON.parse(json));
  return content;
}
