import { MAIN_EVENTS, RENDERER_EVENTS } from '@/common/messages';
import { scopedLogger } from '@/framework/renderer';
import type { PageRuntime } from '@/platform/runtime/renderer';
import { featuresFailed, loadModules } from './modules';
import type { Registry } from './registry';
import { mayLoseWork } from './unsavedWork';

const logger = scopedLogger('renderer-event-handler');

/** What every window does on the controller's notices. */
export function installEventHandlers(page: PageRuntime, registry: Registry): void {
  page.on(RENDERER_EVENTS.TRAY_NOTICE_CLICKED, (path) => void registry.router.push(path));
  page.on(RENDERER_EVENTS.LOG_OUT, () => page.send(MAIN_EVENTS.EXIT));
  page.on(RENDERER_EVENTS.MAY_LEAVE, async () => page.send((await mayLoseWork()) ? MAIN_EVENTS.LEAVES : MAIN_EVENTS.STAYS));
  page.on(RENDERER_EVENTS.MODULES_READY, async (failure) => {
    if (!failure) return loadModules(registry);
    logger.error('The controller could not load its modules.', failure);
    featuresFailed();
  });
}
