import { ACCOUNT_SDK, MAIN_LOGOUT } from '@/common/login/services';
import { MAIN_EVENTS, RENDERER_EVENTS } from '@/common/messages';
import { rzpUtil } from '@/common/rzpUtil';
import { client, injector, scopedLogger } from '@/framework/renderer';
import { tranDecrypt, tranEncrypt } from '@/framework/renderer/cipher';
import type { PageRuntime } from '@/platform/runtime/renderer';
import { showLoadingMask } from '@/ui/loadingMask';
import { featuresLoaded, prepareFeatures } from '../modules';
import { installPreset } from '../preset';
import type { Registry } from '../registry';
import { followUpdates } from '../updater';
import { AgreementCheck } from './agreements';
import { alertLoginFailed } from './commonUtil';
import { LOGIN_SERVICE, LoginService, toBrowserLogin } from './loginService';
import { LOGOUT_SERVICE, LogoutService } from './logoutService';
import { SERVERS_AWAY } from './serversReturn';
import { endpoints, loginHelper, refreshAT, signService } from './services';

const log = scopedLogger('renderer-event-handler');

/** The main window signs people in and out for all windows. With a stored session it begins at once. */
export function startLogin(page: PageRuntime, { router }: Pick<Registry, 'router'>): void {
  const open = (path: string) => router.push(path);
  const cipher = { tranEncrypt, tranDecrypt };
  const loginService: LoginService = new LoginService({
    endpoints,
    signService,
    helper: loginHelper,
    agreements: new AgreementCheck({ endpoints, cipher, showTerms: () => open('/agreement') }),
    accountSDK: client.getService(ACCOUNT_SDK),
    cipher,
    routes: rzpUtil,
    page,
    refreshAT,
    open,
    logout: (path) => logoutService.logout(path),
    alertLoginFailed,
    showLoadingMask,
    prepareFeatures: () => prepareFeatures(page),
    featuresLoaded,
  });
  const logoutService = new LogoutService({
    endpoints,
    mainLogout: client.getService(MAIN_LOGOUT),
    cleanLogin: () => loginService.clean(),
    open,
  });
  injector.register(LOGIN_SERVICE, loginService);
  injector.register(LOGOUT_SERVICE, logoutService);
  installPreset();
  followUpdates();

  page.on(RENDERER_EVENTS.LOGIN_OFFLINE, ({ statusCode }) => {
    log.info('Browser login offline status code: ', statusCode);
    loginService.retryWithServers(statusCode);
    void open('/loginUnload');
  });
  page.on(RENDERER_EVENTS.LOGIN_FAILED, async ({ statusCode }) => {
    log.info('Browser login failed status code: ', statusCode);
    const outdated = loginService.retryWithServers(statusCode === 'SignFailed' ? SERVERS_AWAY : statusCode);
    if (statusCode === 'OV_EPROXYAUTHFAILED') await alertLoginFailed(statusCode, outdated);
    if (!outdated.aborted) await open('/loginUnload');
  });
  page.on(RENDERER_EVENTS.LOGIN_RESULT, (result) => {
    const { rtnCode, rtnDesc, blocklist } = result.simpleLogin ?? {};
    log.info('Browser login result: rtnCode: ', rtnCode, ', rtnDesc: ', rtnDesc);
    log.info('Type of blocklist:', typeof blocklist, 'Blocklist length:', blocklist?.length);
    void loginService.browserLogin(toBrowserLogin(result));
    page.send(MAIN_EVENTS.LOGIN_RESULT_TAKEN);
  });
  page.on(RENDERER_EVENTS.RELOGIN, () => {
    const closeMask = showLoadingMask();
    void logoutService.logout('/login').finally(closeMask);
  });

  if (loginService.hasLocalAccountSession()) void loginService.resumeSession();
}
