import { join } from 'node:path';
import { needBrowser } from './browser';
import { root, run } from './process';
import { joinService } from './service';

/** `npm start`: the client on the local service. Arguments after `--` go to the client. */
export async function start(args: readonly string[]): Promise<void> {
  await needBrowser();
  const service = await joinService();
  const stop = () => undefined; // Ctrl+C reaches the client too, which ends in order; this process waits for it.
  process.on('SIGINT', stop).on('SIGTERM', stop);
  const code = await run(process.execPath, [join(root, 'dist/main/main.js'), ...args], {
    env: { ...process.env, ORVANE_SERVICE: service.address, ORVANE_LAUNCHER: join(root, 'launcher/run.mjs') },
  });
  service.leave();
  process.exitCode = code;
}
