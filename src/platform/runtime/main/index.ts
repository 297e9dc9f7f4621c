import { join } from 'node:path';
import { Browser, CRASHES, EXTENSION_FOLDER } from './browser';
import { outliveLeftovers } from './leftovers';
import type { Runtime, RuntimeOptions } from './types';

export * from './types';
export { findBrowser } from './findBrowser';

/**
 * Starts the browser, then loads what steers it. The first window waits for what it needs of the browser. Fails if there
 * is none.
 */
export async function startRuntime(options: RuntimeOptions): Promise<Runtime> {
  const profile = join(options.userData, 'browser');
  await outliveLeftovers(profile);
  const browser = new Browser({
    profile,
    crashes: join(options.userData, CRASHES),
    extension: join(options.userData, EXTENSION_FOLDER),
    headless: options.headless ?? false,
    debuggingPort: options.debuggingPort,
    switches: options.switches,
  });
  try {
    const { BrowserRuntime } = await import('./runtime');
    const runtime = new BrowserRuntime(options, browser);
    await runtime.start();
    return runtime;
  } catch (error) {
    await browser.quit();
    throw error;
  }
}
