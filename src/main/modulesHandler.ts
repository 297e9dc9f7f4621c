import { MAIN_EVENTS, RENDERER_EVENTS } from '@/common/messages';
import { scopedLogger } from '@/framework/main';
import { keyStore } from '@/platform/keystore/main/keyStore';
import type { Application, MainModule } from './application';

const logger = scopedLogger('modules-handler');

type Modules = Record<string, () => Promise<{ default: MainModule }>>;

/** The features' sides in the controller, in the order in which they are loaded. */
const MODULES: Modules = {
  im: () => import('@/im/main'),
  imageViewer: () => import('@/im/main/imageViewer'),
  share: () => import('@/share/main'),
  conference: () => import('@/conference/main'),
  classroom: () => import('@/classroom/main'),
};

/**
 * Loads the features when the main window announces that a sign-in is about to start: once a run, unless they fail.
 * Its page, which may have been loaded anew, hears each time what came of it; the next announcement tries what is missing again.
 */
export function installModulesHandler(app: Application, modules = MODULES): void {
  const { messages, userData } = app.runtime;
  const missing = new Map(Object.entries(modules));
  let loading: Promise<void> | undefined;

  async function load(): Promise<void> {
    for (const [name, read] of missing) {
      logger.info('auto loaded module ', name, ' -- main process');
      const { default: start } = await read();
      await start(app);
      missing.delete(name);
    }
    await keyStore.tpkInit(userData);
  }

  const tell = (failure?: string) => app.mainWindow?.page.send(RENDERER_EVENTS.MODULES_READY, failure);
  const failed = (error: Error) => {
    logger.error("The features can't be loaded:", error);
    loading = undefined;
    tell(error.message);
  };
  messages.on(MAIN_EVENTS.BEFORE_LOGIN, () => {
    loading ??= load();
    void loading.then(() => tell(), failed);
  });
}
