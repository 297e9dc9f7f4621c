import { spawn } from 'node:child_process';
import { dirname } from 'node:path';
import { pathToFileURL } from 'node:url';

const OPENERS: Partial<Record<NodeJS.Platform, readonly string[]>> = {
  darwin: ['open'],
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
};

/** Milliseconds. What runs longer has found its program, and may be that program itself. */
const PATIENCE = 5000;

/** Opens a web address with the system's browser. */
export async function openExternally(address: string): Promise<void> {
  const url = new URL(address);
  if (url.protocol !== 'http:' && url.protocol !== 'https:') {
    throw new Error(`Only web addresses are opened, not "${url.protocol}".`);
  }
  await open(url.href);
}

/** Opens a file with the program that the system has for it; without one it is shown in its folder. */
export async function openFile(path: string): Promise<void> {
  await open(path).catch(() => showInFolder(path));
}

/** Shows a file among the others of its folder. */
export async function showInFolder(path: string): Promise<void> {
  if (process.platform === 'darwin') return run('open', ['-R', path]);
  // The file manager reads its line itself, and paths have no such marks there.
  if (process.platform === 'win32') return run('explorer', [`/select,"${path}"`], true);
  // Desktops without such a file manager at least open the folder.
  await showItem(path).catch(() => open(dirname(path)));
}

async function showItem(path: string): Promise<void> {
  if (!process.env.DBUS_SESSION_BUS_ADDRESS) throw new Error('There is no session bus.');
  const { createClient } = await import('dbus-native');
  const bus = createClient();
  bus.connection.on('error', () => undefined);
  try {
    await bus.invoke({
      destination: 'org.freedesktop.FileManager1',
      path: '/org/freedesktop/FileManager1',
      interface: 'org.freedesktop.FileManager1',
      member: 'ShowItems',
      signature: 'ass',
      body: [[pathToFileURL(path).href], ''],
    });
  } finally {
    void bus.close();
  }
}

function open(target: string): Promise<void> {
  const [program = 'xdg-open', ...args] = OPENERS[process.platform] ?? [];
  return run(program, [...args, target]);
}

/** Each argument stays one, past no shell: nothing in it is ever a command. `isVerbatim`: on Windows they are handed over as they stand. */
async function run(program: string, args: string[], isVerbatim = false): Promise<void> {
  const child = spawn(program, args, { stdio: 'ignore', detached: true, windowsVerbatimArguments: isVerbatim });
  child.unref();
  await new Promise<void>((resolve, reject) => {
    child.once('error', reject);
    child.once('exit', (code) => {
      // On Windows the code says nothing: the file manager never ends with 0.
      if (code && process.platform !== 'win32') reject(new Error(`"${program}" has ended with ${code}.`));
      else resolve();
    });
    setTimeout(resolve, PATIENCE).unref();
  });
}
