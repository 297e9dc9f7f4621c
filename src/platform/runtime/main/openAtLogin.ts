import { mkdir, rm, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';

/** One word of a desktop entry's command line, whatever it holds. */
function quoted(word: string): string {
  const inner = word.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%');
  return `"${inner}"`;
}

/** Desktops start what has an entry in the person's "autostart" folder. */
export async function openAtLogin(on: boolean, command: readonly string[]): Promise<void> {
  if (process.platform !== 'linux') throw new Error('This system is not told yet what to start when a person logs on.');
  const folder = join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'autostart');
  const file = join(folder, 'orvane.desktop');
  if (!on) return rm(file, { force: true });
  // In a value, a backslash is written as two.
  const line = command.map(quoted).join(' ').replaceAll('\\', '\\\\');
  await mkdir(folder, { recursive: true });
  await writeFile(file, `[Desktop Entry]\nType=Application\nName=Orvane\nExec=${line}\n`);
}
