import { needBrowser } from './browser';
import { root, run } from './process';

/** `npm test`: every test, or those that the arguments name. */
export async function test(args: readonly string[]): Promise<void> {
  await needBrowser();
  process.exitCode = await run(process.execPath, ['node_modules/vitest/vitest.mjs', 'run', ...args], { cwd: root });
}
