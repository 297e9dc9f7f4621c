import { HomeCountryUtils } from '@/common/homeCountry';
import { CLIENT_API_PATH } from '@/common/login/routeUrls';
import type { SignService } from '@/common/login/signService';
import { MAIN_EVENTS } from '@/common/messages';
import { RZP_SERVICE, type rzpUtil } from '@/common/rzpUtil';
import { stateStore } from '@/framework/renderer';
import type { PageRuntime } from '@/platform/runtime/renderer/types';

const APP_KEY = 'OrvanePC';

export interface ServerParts {
  routes: Pick<typeof rzpUtil, 'getRzp' | 'getRzpDefault'>;
  signService: SignService;
  page: Pick<PageRuntime, 'send'>;
}

/** The default sign-in server, kept for the client API until the account's own servers are known. */
export function initRZP({ routes }: ServerParts): string | undefined {
  const { STORE } = routes.getRzpDefault();
  stateStore().setItem('my.rzp.loginUrl', STORE, true);
  return STORE;
}

/** Switches to the servers of the user's country. */
export function setRouteUrls({ routes, signService, page }: ServerParts, userCountryCode = ''): void {
  const addresses = (service: string) => routes.getRzp(APP_KEY, userCountryCode, service);
  const store = addresses(RZP_SERVICE.ORVANE)?.STORE;
  if (!store) throw new Error(`No server is known for the country "${userCountryCode}"`);
  HomeCountryUtils.setLocalCountry(userCountryCode);
  stateStore().setItem('my.rzp', {
    loginUrl: store,
    imUrl: addresses(RZP_SERVICE.IM),
    keyIndexUrl: addresses(RZP_SERVICE.KEY_INDEX),
    onlineUrl: addresses(RZP_SERVICE.ONLINE_COURSE),
    userInfoUrl: store + CLIENT_API_PATH,
    userInfo: store,
    logUrl: addresses(RZP_SERVICE.LOG_SERVICE)?.ROOT,
  });
  // The request signature belongs to a country, here and in the controller.
  signService.updateUserCountryCode(userCountryCode);
  page.send(MAIN_EVENTS.SIGN_DATA_CHANGED, { userCountryCode });
}
