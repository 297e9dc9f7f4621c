import type { Tokens } from '@/common/login/endpoints';
import { COMMON_CONFIG, ROUTER_LIST, type RouterEntry } from '@/common/preset';
import { ACCOUNT } from '@/framework/common/account';
import { injector, scopedLogger, stateStore } from '@/framework/renderer';
import { signService } from '../login/services';
import { useRouterStore } from '../store/router';
import { getCommonConfig, getRouterList } from './endpoints';

const log = scopedLogger('preset/services');

/** What arrives after signing out is nobody's. */
const isStillSignedIn = ({ sessionId }: Tokens) => injector.get(ACCOUNT)!.getAT().sessionId === sessionId;

/** False when it didn't come; the old one stays then. */
export async function updateCommonConfig(tokens: Tokens): Promise<boolean> {
  try {
    const configs = await getCommonConfig(tokens);
    if (!isStillSignedIn(tokens)) return true;
    if (!Array.isArray(configs)) throw new Error('CommonConfig invalid');
    for (const { key, value } of configs as { key: string; value: unknown }[]) {
      if (Object.values<string>(COMMON_CONFIG).includes(key)) stateStore().setItem(`my.commonConfig.${key}`, value);
    }
    return true;
  } catch (error) {
    log.error('getCommonConfig failed', error);
    return false;
  }
}

/** False when it didn't come; the old one stays then. */
export async function updateRouterList(tokens: Tokens): Promise<boolean> {
  const store = useRouterStore();
  store.updateLoading(true);
  log.info('Start to query routerList, show loading icon.');
  try {
    const sign = await signService.getSign();
    const routers = await getRouterList({ ...tokens, sign });
    if (!isStillSignedIn(tokens)) return true;
    if (!Array.isArray(routers)) throw new Error('RouterList invalid');
    const byKey = new Map((routers as RouterEntry[]).map((entry) => [entry.routerKey, entry]));
    for (const { routerKey } of Object.values(ROUTER_LIST)) {
      const entry = byKey.get(routerKey);
      stateStore().setItem(`my.routerList.${routerKey}`, entry ?? {});
      if (entry) store.updateRouter(entry);
      else store.clearRouter(routerKey);
    }
    return true;
  } catch (error) {
    log.error('getRouterList failed', error);
    return false;
  } finally {
    log.info('Finish to query routerList, hide loading icon.');
    store.updateLoading(false);
  }
}

export function clearRouterList(): void {
  stateStore().setItem('my.routerList', {});
  useRouterStore().clearRouter();
}
