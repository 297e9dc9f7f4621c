import { ACCOUNT } from '@/framework/common/account';
import { eventBus, injector, scopedLogger, stateStore } from '@/framework/renderer';
import { clearRouterList, updateCommonConfig, updateRouterList } from './services';

const log = scopedLogger('preset/index');
const REFRESH_PERIOD = 24 * 60 * 60 * 1000;

/** Keeps the common configuration and the list of web pages fresh for as long as somebody is signed in. */
export function installPreset(): void {
  eventBus.on('orvane-login', () => {
    refreshState();
    const timer = setInterval(refreshState, REFRESH_PERIOD);
    eventBus.on('orvane-localeChage', refreshState);
    eventBus.once('orvane-logout', () => {
      log.info('clearStatus');
      clearInterval(timer);
      eventBus.off('orvane-localeChage', refreshState);
      clearRouterList();
      stateStore().setItem('my.commonConfig', {});
    });
  });
}

function refreshState(): void {
  log.info('set state');
  const { sessionId, accessToken } = injector.get(ACCOUNT)!.getAccountInfo();
  void updateCommonConfig({ sessionId, accessToken });
  void updateRouterList({ sessionId, accessToken });
}
