import { spawn } from 'node:child_process';

const OPENERS: Partial<Record<NodeJS.Platform, readonly string[]>> = {
  darwin: ['open'],
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
};

/** Opens a web address with the system's browser. */
export async function openExternally(address: string): Promise<void> {
  const url = new URL(address);
  if (url.protocol !== 'http:' && url.protocol !== 'https:') {
    throw new Error(`Only web addresses are opened, not "${url.protocol}".`);
  }
  const [program = 'xdg-open', ...args] = OPENERS[process.platform] ?? [];
  // One argument of its own, past no shell: nothing in the address is ever a command.
  const opener = spawn(program, [...args, url.href], { stdio: 'ignore', detached: true });
  opener.unref();
  await new Promise<void>((resolve, reject) => {
    opener.once('spawn', resolve);
    opener.once('error', reject);
  });
}
