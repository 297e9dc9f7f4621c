import { existsSync, readFileSync } from 'node:fs';
import { browserAdvice, findBrowser } from '@/platform/runtime/main/findBrowser';
import { fail, run } from './process';

// Chinese and Arabic need their fonts to be there at all on a bare machine.
const PACKAGES = ['chromium', 'fonts-noto-core', 'fonts-noto-cjk'];

const HELP =
  'Orvane draws its windows with an installed Chromium, Chrome or Edge, and none was found. ' +
  'Please install one, or name its program in the environment variable ORVANE_BROWSER.';

/** Sees that a browser is there; installs one where the system's package manager lets us. */
export async function needBrowser(): Promise<void> {
  if (findBrowser()) return;
  if (process.env.ORVANE_BROWSER) fail(browserAdvice());
  if (process.platform !== 'linux' || !existsSync('/usr/bin/apt-get')) fail(HELP);
  if (/^ID=ubuntu$/m.test(readFileSync('/etc/os-release', 'utf8'))) {
    fail(`${HELP}\nOn Ubuntu please take Chrome or Edge: its own Chromium may not open Orvane's folder.`);
  }
  const asRoot = process.getuid?.() === 0;
  if (!asRoot && (await run('sudo', ['-n', 'true'], { stdio: 'ignore' }).catch(() => 1)) !== 0) {
    fail(`${HELP}\nOn this system: sudo apt-get install ${PACKAGES.join(' ')}`);
  }
  console.log('Installing the browser (once, a minute or two) …');
  const install = async (args: string[]) => {
    const [command, ...rest] = [...(asRoot ? [] : ['sudo', '-n']), 'apt-get', '-qq', ...args];
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
    return (await run(command!, rest, { env, stdio: ['ignore', 'ignore', 'inherit'] })) === 0;
  };
  await install(['update']);
  if (!(await install(['install', '-y', '--no-install-recommends', ...PACKAGES])) || !findBrowser()) {
    fail(`The browser could not be installed: the lines above say why. ${HELP}`);
  }
}
