import { createPinia } from 'pinia';
import { createApp } from 'vue';
import { RENDERER_EVENTS } from '@/common/messages';
import { useRoutes } from '@/common/rzpUtil';
import { STORE_SERVICE } from '@/framework/common/stores';
import { WINDOW_KIND } from '@/framework/common/windows';
import {
  client,
  configStore,
  eventBus,
  initRenderer,
  initRendererStorage,
  injector,
  scopedLogger,
  startFramework,
} from '@/framework/renderer';
import { HTTP_ERROR, startHttp } from '@/framework/renderer/http';
import { i18n } from '@/langs';
import { applyLanguage } from '@/langs/renderer';
import type { RouteConfig } from '@/platform/route/common/routeClient';
import type { PageRuntime } from '@/platform/runtime/renderer';
import { focusSafeAnswers } from '@/ui/safeAnswer';
import App from './App.vue';
import { hearWithClockPutBack } from './clockPutBack';
import { keepFocusInDialogs } from './dialogFocus';
import { installEventHandlers } from './eventHandlers';
import { loadModules } from './modules';
import { keepDoubleClicksFromClosing, keepTapsFromUnseenButtons } from './mouseGuard';
import { createRegistry, REGISTRY } from './registry';
import { offerNewStart } from './replacedProgram';
import { registerBIReporter } from './report/reporter';
import { reportStart } from './report/start';
import { createShellRouter } from './router';
import { unexpected } from './unexpected';
// The kit's own styles come first, so that ours win over them.
import 'element-plus/es/components/base/style/css';
import './styles/base.css';
import './styles/kit-rtl.css';

const logger = scopedLogger('renderer-index');

/** The start of every window's page, from the first connection to the mounted root view. */
export async function startWindow(page: PageRuntime, firstPage: () => Promise<[typeof import('./login'), ...unknown[]]>): Promise<void> {
  const mainCode = page.kind === WINDOW_KIND.MAIN && firstPage();
  startFramework(page);
  logger.info('Start Renderer: ', new Date());
  logger.info('Current Loaction Hash: ', location.hash);
  registerBIReporter(page);
  startHttp(page, () => page.raise(RENDERER_EVENTS.PROXY_AUTH_FAILED, HTTP_ERROR.PROXY_AUTH));
  useRoutes(page.handed.routes as RouteConfig);
  if (mainCode) reportStart(page);

  const router = createShellRouter();
  const store = createPinia();
  const registry = createRegistry({ router, store, logger, injector, eventBus, i18n });
  registry.registerTab('OV_Settings', '/settings', 'settings', { weight: 10 });
  hearWithClockPutBack();
  addEventListener('mousedown', ({ button }) => button === 0 || button === 2 || logger.info('mousedown', button));
  keepDoubleClicksFromClosing();
  keepTapsFromUnseenButtons();
  keepFocusInDialogs();
  focusSafeAnswers();
  offerNewStart(page);

  await Promise.all([initRenderer(page), initRendererStorage(page)]);
  await followLanguage();

  // The router seeks the first route as soon as it is in use, and the other windows begin with a feature's.
  if (page.kind !== WINDOW_KIND.MAIN) await loadModules(registry);
  const view = createApp(App).use(store).use(router).provide(REGISTRY, registry);
  view.config.errorHandler = unexpected;
  installEventHandlers(page, registry);
  if (mainCode) {
    (await mainCode)[0].startLogin(page, registry);
    // Painted at once with its first page, the window is ready sooner than piece by piece.
    await router.isReady().catch(() => undefined);
  }
  view.mount('#app');
  logger.info('Renderer Ready: ', new Date());
}

/** The page speaks the language of the settings, also when another window changes it. */
async function followLanguage(): Promise<void> {
  const show = () => applyLanguage(configStore().getItem('my.locale') || 'en_US');
  await show();
  client.getService(STORE_SERVICE.config).onMainStoreUpdated(async (keyPath, code) => {
    if (keyPath !== 'my.locale') return;
    try {
      // The window in which it was chosen shows it already, and may be on the way to the next choice.
      if (code !== i18n.locale) await show();
      logger.info('orvane-localeChage');
      eventBus.emit('orvane-localeChage');
    } catch (error) {
      logger.error('The language could not be changed.', error);
    }
  });
}
