import { join } from 'node:path';
import { Browser } from './browser';
import { BrowserRuntime, CRASHES } from './runtime';
import type { Runtime, RuntimeOptions } from './types';

export * from './types';
export { RuntimeError } from '../common/wire';
export { findBrowser } from './findBrowser';

/** Starts the browser and returns at once: the first window waits for what it needs. Fails if there is no browser. */
export async function startRuntime(options: RuntimeOptions): Promise<Runtime> {
  const browser = new Browser({
    profile: join(options.userData, 'browser'),
    crashes: join(options.userData, CRASHES),
    headless: options.headless ?? false,
    debuggingPort: options.debuggingPort,
    switches: options.switches,
  });
  const runtime = new BrowserRuntime(options, browser);
  try {
    await runtime.start();
  } catch (error) {
    await browser.quit();
    throw error;
  }
  return runtime;
}
