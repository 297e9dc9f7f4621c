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
    stdio: ['inherit', 'inherit', 'inherit', 'ipc'],
    env: { ...process.env, ORVANE_SERVICE: service, ORVANE_LAUNCHER: join(root, 'launcher/run.mjs') },
  });
  // So it leaves the service, too, which ends some seconds after its last client.
  process.exit(code);
}
