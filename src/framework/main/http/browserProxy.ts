import type { Runtime } from '@/platform/runtime/main/types';
import { eventBus } from '../../common/events';
import { scopedLogger } from '../../common/logger';
import { configStore } from '../../common/stores';
import { routeOf } from './proxy';

const log = scopedLogger('browserProxy');

/** What the pages load by themselves takes the proxy that the person has typed, too, as soon as it is applied. */
export function leadBrowser(runtime: Pick<Runtime, 'useProxy'>): void {
  const apply = () => {
    const proxy = routeOf(configStore().getItem('my.proxyCont')).then((route) => (route.via === 'proxy' ? route : undefined));
    runtime.useProxy(proxy).catch((error: unknown) => log.error('The browser goes its own way:', error));
  };
  eventBus.on('main-update-config', (keyPath) => {
    if (keyPath.startsWith('my.proxyCont')) apply();
  });
  apply();
}
