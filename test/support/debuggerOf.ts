import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';

/**
 * The debugger's address of the browser that has just started with this profile and with port 0. So the browser takes a
 * port itself; one that was free before the start could be another browser's by now.
 */
export async function debuggerOf(profile: string): Promise<string> {
  const file = join(profile, 'DevToolsActivePort');
  for (const deadline = Date.now() + 30_000; Date.now() < deadline; await delay(20)) {
    const [port] = /^\d+(?=\n)/.exec(await readFile(file, 'utf8').catch(() => '')) ?? [];
    if (!port) continue;
    // The next start with this profile writes its own.
    await rm(file);
    return `http://127.0.0.1:${port}`;
  }
  throw new Error(`No browser can be debugged in ${profile}.`);
}
