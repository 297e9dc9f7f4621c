import { execFile } from 'node:child_process';
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { promisify } from 'node:util';

/** Milliseconds in which a browser without its controller stores what it knows, and ends. */
const PATIENCE = 10_000;
/** Milliseconds for those that were ended. */
const LAST_PATIENCE = 2_000;

/** Lies in a profile as long as its browser runs, and after a controller that was killed. It names the computer. */
const mark = (profile: string) => join(profile, 'in-use');

export const markUsed = (profile: string) => writeFileSync(mark(profile), thisComputer());
export const markUnused = (profile: string) => rmSync(mark(profile), { force: true });

/**
 * Waits for the browser of a controller that was killed. It holds the profile until it has ended, too, and another one that
 * starts meanwhile hands over to it and ends. Only for whoever has the user-data folder to itself.
 */
export async function outliveLeftovers(profile: string): Promise<void> {
  // Windows ends them with their controller.
  if (process.platform === 'win32' || !existsSync(mark(profile))) return;
  const deadline = Date.now() + PATIENCE;
  for (let users = await findUsers(profile); users.length > 0; users = await findUsers(profile)) {
    // Another person's process may be called the same.
    if (Date.now() > deadline + LAST_PATIENCE) return;
    for (const { pid, endsByItself } of users) if (!endsByItself || Date.now() > deadline) kill(pid);
    await delay(20);
  }
  // The browser knows its own lock by the host's name, which may be another one now, and would never start again.
  const user = readFileSync(mark(profile), 'utf8');
  if (user && user === thisComputer()) rmSync(join(profile, 'SingletonLock'), { force: true });
}

/** Stays the same under any host name; nothing where the system keeps no such file. */
function thisComputer(): string {
  try {
    return readFileSync('/etc/machine-id', 'utf8').trim();
  } catch {
    return '';
  }
}

async function findUsers(profile: string) {
  const { stdout } = await promisify(execFile)('ps', ['-ww', '-eo', 'pid=,args='], { maxBuffer: Infinity }).catch(() => ({ stdout: '' }));
  const flag = `--user-data-dir=${profile} `;
  return stdout
    .split('\n')
    .filter((line) => `${line} `.includes(flag))
    // One that should hand an address over becomes a browser of its own if it comes too late.
    .map((line) => ({ pid: parseInt(line), endsByItself: !line.includes(' --app=') }));
}

function kill(pid: number): void {
  try {
    process.kill(pid, 'SIGKILL');
  } catch {
    // It has ended meanwhile.
  }
}
