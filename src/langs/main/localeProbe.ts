import { execFile, execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { scopedLogger } from '@/framework/common/logger';
import { localeIds } from './localeIds';

export interface ProbeOptions {
  /** Whether a command may be run when the environment names no locale. */
  spawn?: boolean;
}

export interface SystemLocale {
  /** Language, hyphen and country: `en-US`. */
  name: string;
  /** The system speaks no language of its own (`C`, `POSIX`); only the country in the name tells something. */
  neutral: boolean;
}

const LAST_RESORT = 'pt-br';
const TIME_LIMIT = 5000;

const log = scopedLogger('localeProbe');
const run = promisify(execFile);

/** What to run on this system, and how to read the outputs. */
function systemQuery(): { commands: [file: string, ...args: string[]][]; read(outputs: string[]): string | undefined } {
  switch (process.platform) {
    case 'win32':
      return {
        commands: [[join(process.env.windir ?? '', 'System32', 'wbem', 'wmic'), 'os', 'get', 'locale']],
        read: ([output = '']) => localeIds[parseInt(output.replace('Locale', ''), 16)],
      };
    case 'darwin':
      return {
        commands: [
          ['defaults', 'read', '-globalDomain', 'AppleLocale'],
          ['locale', '-a'],
        ],
        read: ([apple = '', installed = '']) => (installed.includes(apple.trim()) ? cut(apple.trim()) : undefined),
      };
    default:
      return {
        commands: [['locale']],
        read([output = '']) {
          const rows = output.split('\n').map((line) => line.split('='));
          const value = (name: string) => rows.find(([key]) => key === name)?.[1]?.trim().replace(/^"|"$/g, '');
          return cut(value('LC_ALL') || value('LC_MESSAGES'));
        },
      };
  }
}

/** Without the character set, and what stands behind an "@": `sr_RS@latin`. */
const cut = (locale: string | undefined) => locale?.split(/[.:@]/)[0];

const environmentLocale = () => cut(process.env.LC_ALL || process.env.LC_MESSAGES);

function complete(found: string | undefined): SystemLocale {
  if (found === 'C' || found === 'POSIX') return runtimeLocale(true);
  return found ? { name: found.replace('_', '-'), neutral: false } : runtimeLocale(false);
}

/** What the JavaScript runtime knows of the system, with the likely country where it knows none. */
function runtimeLocale(neutral: boolean): SystemLocale {
  const { language, region } = new Intl.Locale(Intl.DateTimeFormat().resolvedOptions().locale).maximize();
  return { name: region ? `${neutral ? 'en' : language}-${region}` : LAST_RESORT, neutral };
}

const known = new Map<boolean, SystemLocale>();

/**
 * The system's locale. Asked once: later calls with the same options get the
 * same answer. May run a command and wait for it.
 */
export function systemLocale({ spawn = true }: ProbeOptions = {}): SystemLocale {
  let locale = known.get(spawn);
  if (!locale) {
    try {
      locale = complete(environmentLocale() || (spawn ? askSystem() : undefined));
    } catch (error) {
      // Newer systems no longer have the tool.
      log.error('get osLocale sync error', error);
      locale = runtimeLocale(false);
    }
    known.set(spawn, locale);
  }
  return locale;
}

function askSystem(): string | undefined {
  const { commands, read } = systemQuery();
  const outputs = commands.map(([file, ...args]) => execFileSync(file, args, { encoding: 'utf8', timeout: TIME_LIMIT }));
  if (process.platform === 'win32') log.info(`OS-CODE：${outputs[0]?.replace('Locale', '')}`);
  return read(outputs);
}

/** The system's locale as language, hyphen and country, without waiting for a command. */
export async function localeProbe({ spawn = true }: ProbeOptions = {}): Promise<string> {
  const held = known.get(spawn);
  if (held) return held.name;
  try {
    let found = environmentLocale();
    if (!found && spawn) {
      const { commands, read } = systemQuery();
      const runs = commands.map(([file, ...args]) => run(file, args, { encoding: 'utf8', timeout: TIME_LIMIT }));
      found = read((await Promise.all(runs)).map(({ stdout }) => stdout));
    }
    const locale = complete(found);
    known.set(spawn, locale);
    return locale.name;
  } catch (error) {
    log.error('get osLocale error', error);
    return runtimeLocale(false).name;
  }
}

localeProbe.sync = (options?: ProbeOptions): string => systemLocale(options).name;
