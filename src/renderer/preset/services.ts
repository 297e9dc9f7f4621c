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

export async function updateCommonConfig(tokens: Tokens): Promise<void> {
  try {
    const configs = await getCommonConfig(tokens);
    if (!isStillSignedIn(tokens)) return;
    if (!Array.isArray(configs)) return log.error('CommonConfig invalid');
    for (const { key, value } of configs as { key: string; value: unknown }[]) {
      if (Object.values<string>(COMMON_CONFIG).includes(key)) stateStore().setItem(`my.commonConfig.${key}`, value);
    }
  } catch (error) {
    if (!isStillSignedIn(tokens)) return;
    stateStore().setItem('my.commonConfig', {});
    log.error('getCommonConfig failed', error);
  }
}

export async function updateRouterList(tokens: Tokens): Promise<void> {
  const store = useRouterStore();
  store.updateLoading(true);
  log.info('Start to query routerList, show loading icon.');
  try {
    const sign = await signService.getSign();
    const routers = await getRouterList({ ...tokens, sign });
    if (!isStillSignedIn(tokens)) return;
    if (!Array.isArray(routers)) return log.error('RouterList invalid');
    const byKey = new Map((routers as RouterEntry[]).map((entry) => [entry.routerKey, entry]));
    for (const { routerKey } of Object.values(ROUTER_LIST)) {
      const entry = byKey.get(routerKey);
      stateStore().setItem(`my.routerList.${routerKey}`, entry ?? {});
      if (entry) store.updateRouter(entry);
      else store.clearRouter(routerKey);
    }
  } catch (error) {
    if (!isStillSignedIn(tokens)) return;
    clearRouterList();
    log.error('getRouterList failed', error);
  } finally {
    log.info('Finish to query routerList, hide loading icon.');
    store.updateLoading(false);
  }
}

export function clearRouterList(): void {
  stateStore().setItem('my.routerList', {});
  useRouterStore().clearRouter();
}
