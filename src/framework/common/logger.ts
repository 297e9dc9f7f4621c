import { channel } from '@/platform/runtime/common/channel';
import { OWN_WINDOWS } from './windows';

const LEVELS = ['debug', 'info', 'warn', 'error'] as const;
export type Level = (typeof LEVELS)[number];

export interface Logger {
  debug(...values: unknown[]): void;
  info(...values: unknown[]): void;
  warn(...values: unknown[]): void;
  error(...values: unknown[]): void;
  /** A logger for the same file and console whose lines bear the label. */
  scope(label: string): Logger;
}

/** How much is kept: the limit of a file in bytes, and how many full ones stay beside it. */
export interface LogLimits {
  maxSize: number;
  backups: number;
}

/** Takes finished lines for a log file. */
export type FileOutput = (file: string, line: string, limits: LogLimits) => void;

/** Lines of a page on their way to the controller, which is the one writer of the files. */
export interface LogBatch {
  file: string;
  text: string;
  limits: LogLimits;
}
export const LOG_LINES = channel<[batches: LogBatch[]]>('log-lines', OWN_WINDOWS);

const DEFAULT_MAX_SIZE = 5_242_880;

/** The named loggers of this process. Lines written before the files can be reached wait for them. */
export class Log {
  readonly _loggers = new Map<string, Logger>();
  private waiting: Parameters<FileOutput>[] = [];
  private toFile: FileOutput = (...line) => void this.waiting.push(line);

  /** The first call for a name settles the levels and the limits. */
  get(name: string, fileLevel?: Level | '', consoleLevel?: Level | '', maxSize?: number, backups = 1): Logger {
    let logger = this._loggers.get(name);
    if (!logger) {
      const fileRank = LEVELS.indexOf(fileLevel || 'info');
      const consoleRank = LEVELS.indexOf(consoleLevel || 'info');
      const limits = { maxSize: maxSize || DEFAULT_MAX_SIZE, backups };
      logger = scoped('', (level, label, values) => {
        const rank = LEVELS.indexOf(level);
        if (rank < fileRank && rank < consoleRank) return;
        const text = values.map(valueText).join(' ').replace(SECRET_VALUE, '$1***');
        const line = `[${timeText(new Date())}][${level}][${label}] > ${text}`;
        if (rank >= consoleRank) console[level](line);
        if (rank >= fileRank) this.toFile(name, line, limits);
      });
      this._loggers.set(name, logger);
    }
    return logger;
  }

  writeTo(output: FileOutput): void {
    this.toFile = output;
    for (const line of this.waiting.splice(0)) output(...line);
  }
}

export const log = new Log();
export const logger = log.get('main');

/** How the log names the two kinds of process: the controller and a window's page. */
export const PROCESS_KIND = 'document' in globalThis ? 'renderer' : 'browser';

/** The logger of one source file: its lines tell the kind of process and the file's name. */
export function scopedLogger(fileName: string, logName = 'main'): Logger {
  return log.get(logName).scope(`${PROCESS_KIND}) (${fileName}`);
}

function scoped(label: string, write: (level: Level, label: string, values: unknown[]) => void): Logger {
  return {
    debug: (...values) => write('debug', label, values),
    info: (...values) => write('info', label, values),
    warn: (...values) => write('warn', label, values),
    error: (...values) => write('error', label, values),
    scope: (other) => scoped(other, write),
  };
}

function timeText(time: Date): string {
  const two = (value: number) => String(value).padStart(2, '0');
  const day = `${time.getFullYear()}-${two(time.getMonth() + 1)}-${two(time.getDate())}`;
  const clock = `${two(time.getHours())}:${two(time.getMinutes())}:${two(time.getSeconds())}`;
  return `${day} ${clock}.${String(time.getMilliseconds()).padStart(3, '0')}`;
}

/** Fields that must not be readable in a log, whoever logs the record around them. */
const SECRET = /token|password|secret|session_?id|auth_?code|cookie|authorization/i;

/** The same in a text, such as an address with its query. */
const SECRET_VALUE =
  /((?:token|password|secret|session_?id|auth_?code|cookie)["']?[=:]["']?|[?&]code=|authorization["']?[=:] ?["']?(?:(?:bearer|basic) )?)[^\s"'&#,;]+/gi;

function valueText(value: unknown): string {
  if (value instanceof Error) return errorText(value);
  if (value instanceof Date) return timeText(value);
  if (typeof value !== 'object' || value === null) return String(value);
  try {
    return JSON.stringify(value, (key, field: unknown) => {
      if (field && SECRET.test(key)) return '***';
      return field instanceof Error ? errorText(field) : field;
    });
  } catch {
    return String(value);
  }
}

function errorText(error: Error): string {
  const code = 'code' in error && error.code !== undefined ? ` (${String(error.code)})` : '';
  const cause = error.cause === undefined ? '' : `\ncaused by ${valueText(error.cause)}`;
  return `${error.stack ?? String(error)}${code}${cause}`;
}
