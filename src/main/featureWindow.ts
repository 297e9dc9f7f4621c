import type { Logger } from '@/framework/common/logger';
import type { AppWindow, WindowOptions } from '@/platform/runtime/main';
import type { Application } from './application';
import { pageStart } from './mainWindow';

interface FeatureWindowOptions extends Omit<WindowOptions, 'path' | 'handOver'> {
  route: string;
  /** For the page, besides what every window is given. */
  handed?: () => Record<string, unknown>;
  logger: Logger;
  /** The window has gone, or could not be opened: called once, whatever the reason. */
  ended(): void;
}

/**
 * Opens a hidden, frameless window of a feature. One whose page crashes or can't be loaded is closed, so that it
 * blocks nothing; one that can't be opened at all is none.
 */
export async function openFeatureWindow(
  app: Application,
  { handed, logger, ended, ...options }: FeatureWindowOptions,
): Promise<AppWindow | undefined> {
  const { route } = options;
  try {
    const window = await app.runtime.openWindow({
      path: 'index.html',
      title: 'Orvane',
      frame: false,
      show: false,
      ...options,
      handOver: async () => ({ ...(await pageStart(app, options.kind)), ...handed?.() }),
    });
    const fail = (reason: string) => {
      logger.error(`The page ${route} has failed:`, reason);
      window.destroy();
    };
    window.on('crashed', ({ reason }) => fail(reason));
    window.on('loadFailed', ({ text }) => fail(text));
    window.once('closed', ended);
    return window;
  } catch (error) {
    logger.error(`The window for ${route} could not be opened:`, error);
    ended();
    return undefined;
  }
}
