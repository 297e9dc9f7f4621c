import { ACCOUNT } from '@/framework/common/account';
import { eventBus, injector, scopedLogger, stateStore } from '@/framework/renderer';
import { clearRouterList, updateCommonConfig, updateRouterList } from './services';

const log = scopedLogger('preset/index');
const REFRESH_PERIOD = 24 * 60 * 60 * 1000;
/** Milliseconds until a list that didn't come is asked for again. */
const RETRY_PAUSE = 30_000;

/** Keeps the common configuration and the list of web pages fresh for as long as somebody is signed in. */
export function installPreset(): void {
  eventBus.on('orvane-login', () => {
    let timer: ReturnType<typeof setTimeout>;
    let newest = 0;
    async function refreshState(): Promise<void> {
      const refresh = ++newest;
      clearTimeout(timer);
      log.info('set state');
      const { sessionId, accessToken } = injector.get(ACCOUNT)!.getAccountInfo();
      const tokens = { sessionId, accessToken };
      const results = await Promise.all([updateCommonConfig(tokens), updateRouterList(tokens)]);
      if (refresh === newest) timer = setTimeout(refreshState, results.includes(false) ? RETRY_PAUSE : REFRESH_PERIOD);
    }
    void refreshState();
    eventBus.on('orvane-localeChage', refreshState);
    eventBus.once('orvane-logout', () => {
      log.info('clearStatus');
      newest++;
      clearTimeout(timer);
      eventBus.off('orvane-localeChage', refreshState);
      clearRouterList();
      stateStore().setItem('my.commonConfig', {});
    });
  });
}
