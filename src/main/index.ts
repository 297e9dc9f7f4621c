import { accessSync, constants } from 'node:fs';
import { join } from 'node:path';
import { scopedLogger } from '@/framework/common/logger';
import { closeFolder } from '@/platform/files/main/closeFolder';
import { startRuntime } from '@/platform/runtime/main';
import { readArguments } from './arguments';
import { environmentConfig } from './environment';
import { claimInstance } from './singleInstance';

/** Hosts that no page may reach; they lead to this machine, where nobody answers. */
const BLOCKED_HOSTS = ['*.downloads.example'];

// The browser opens before everything that the first window doesn't need: it takes longest, and the rest of the
// controller loads meanwhile. So this file imports as little as it can.
try {
  const args = readArguments(process.argv.slice(2));
  closeFolder(args.userData);
  accessSync(args.userData, constants.W_OK);

  const instance = await claimInstance(args.userData, args.all);
  if (!instance || args.uninstall) {
    if (!instance && !args.uninstall) console.log('Orvane is running already; its window comes to the front.');
    instance?.release();
    process.exit(0);
  }

  const headless = args.headless || !hasDisplay();
  if (headless && !args.headless) console.log('There is no display here: Orvane runs without showing its windows.');

  const { localService } = environmentConfig();
  const runtime = startRuntime({
    userData: args.userData,
    pages: join(import.meta.dirname, '../pages'),
    headless,
    debuggingPort: args.debuggingPort,
    switches: [
      ['ssl-version-fallback-min', 'tls1.2'],
      // RSA with 3DES, AES-128 and AES-256 in CBC mode, ECDHE-RSA with the latter two.
      ['cipher-suite-blacklist', '0x000A,0x002F,0x0035,0xC013,0xC014'],
      ['host-rules', BLOCKED_HOSTS.map((host) => `MAP ${host} 127.0.0.1`).join(',')],
    ],
    // Live streams are sent to it by a WebSocket.
    sources: localService ? [localService, localService.replace(/^http/, 'ws')] : [],
    log: scopedLogger('runtime'),
  });
  const [{ startApplication }] = await Promise.all([import('./start'), runtime]);
  await startApplication(await runtime, args, instance);
} catch (error) {
  console.error(explain(error as NodeJS.ErrnoException));
  process.exit(1);
}

function hasDisplay(): boolean {
  return process.platform !== 'linux' || Boolean(process.env.DISPLAY ?? process.env.WAYLAND_DISPLAY);
}

function explain(error: NodeJS.ErrnoException): string {
  const place = error.path ? ` (${error.path})` : '';
  switch (error.code) {
    case 'EACCES':
    case 'EPERM':
    case 'EROFS':
    case 'ENOTDIR':
      return `Orvane can't write to its data folder${place}. Choose another one: --user-data-dir=FOLDER`;
    case 'EFOREIGN':
      return `Orvane can't keep its data: ${error.message}. Choose another one: --user-data-dir=FOLDER`;
    case 'ENOSPC':
      return `There is no room left on the disk for Orvane's data${place}.`;
    default:
      return `Orvane could not start: ${error.message}`;
  }
}
