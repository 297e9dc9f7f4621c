import { join } from 'node:path';
import { needBrowser } from './browser';
import { root, run } from './process';

/** `npm run bench`: ratios against bare baselines, measured in the same run. Arguments choose measures by name. */
export async function bench(args: readonly string[]): Promise<void> {
  await needBrowser();
  process.exitCode = await run(process.execPath, ['dist/bench/bench.js', ...args], {
    env: { ...process.env, ORVANE_DIST: join(root, 'dist') },
  });
}
