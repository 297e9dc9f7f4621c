import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';

/** One word of a desktop entry's command line, whatever it holds. */
function quoted(word: string): string {
  const inner = word.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%');
  // In a value, a backslash is written as two.
  return `"${inner}"`.replaceAll('\\', '\\\\');
}

/** Desktops start what has an entry in this folder of the person's. */
const folder = () => join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'autostart');
const file = () => join(folder(), 'orvane.desktop');

/** So desktops switch an entry off. */
const OFF = /^(Hidden=true|X-GNOME-Autostart-enabled=false)$/m;

export async function openAtLogin(on: boolean, command: readonly string[]): Promise<void> {
  if (process.platform !== 'linux') throw new Error('This system is not told yet what to start when a person logs on.');
  if (!on) return rm(file(), { force: true });
  await mkdir(folder(), { recursive: true });
  await writeFile(file(), `[Desktop Entry]\nType=Application\nName=Orvane\nExec=${command.map(quoted).join(' ')}\n`);
}

export async function opensAtLogin(program: string): Promise<boolean> {
  const entry = await readFile(file(), 'utf8').catch(() => '');
  return entry.includes(quoted(program)) && !OFF.test(entry);
}
