/*
 * Puts together the controller's part in signing in and out. The account module's wrapper and the
 * logout are registered as services, while messages from the pages open and remove the sign-in
 * view. The view gets its surroundings as callbacks: they open its frame in the main window,
 * prepare the signed parameters and send the outcome back to that window. They look up the main
 * window only when called, since this runs before it exists.
 */
import { Endpoints } from '@/common/login/endpoints';
import { ACCOUNT_SDK, MAIN_LOGOUT } from '@/common/login/services';
import { SignService } from '@/common/login/signService';
import { MAIN_EVENTS, RENDERER_EVENTS } from '@/common/messages';
import { serviceAddresses } from '@/common/serviceAddresses';
import { sysConfig } from '@/common/sysConfig';
import { getDeviceId } from '@/framework/common/device';
import { runFacts } from '@/framework/common/runFacts';
import { scopedLogger, server } from '@/framework/main';
import { createAccountModule, type DeviceAccount } from '@/platform/account/main/accountModule';
import type { Channel } from '@/platform/runtime/common/channel';
import type { Application } from '../application';
import { AccountSDK } from './accountSDK';
import { LoginView } from './loginView';
import { LoginWindow } from './loginWindow';
import { MainLogout } from './mainLogout';
import { installReLogin } from './reLogin';

const log = scopedLogger('login-handler');

/** Signing in and out, as far as the controller has a part in it. Comes before the main window, which asks at once. */
export function initLogin(app: Application): void {
  const { messages, cookies } = app.runtime;
  const accountSDK = new AccountSDK(createAccountModule(deviceAccount()));
  // The result is not looked at, so a missing account module doesn't stop the start; the reason
  // stays available from `getServiceStatus`.
  accountSDK.initService();
  // Listeners for `exit` can do only synchronous work, which `uninit` is.
  process.once('exit', () => accountSDK.uninit());
  server.registerService(ACCOUNT_SDK, accountSDK);
  const logout = new MainLogout(cookies);
  server.registerService(MAIN_LOGOUT, logout);
  installReLogin(app);

  // One instance serves both `getLoginParams` and the country update below, so a changed country
  // reaches the signatures asked for afterwards.
  const signService = new SignService(new Endpoints());
  const tell = <Args extends readonly unknown[]>(channel: Channel<Args, unknown>) => {
    // Looked up at each call, because there is no main window yet when `tell` is used. If there is
    // none later either, the message is dropped.
    return (...args: Args) => app.mainWindow?.page.send(channel, ...args);
  };
  const window = new LoginWindow(app.runtime);
  const view = new LoginView({
    async openFrame(options) {
      // The crash page took the window while the sign-in page was being prepared.
      if (app.hasCrashed) throw new Error('The main window has crashed');
      return app.mainWindow!.openFrame(options);
    },
    clearStorageData: () => logout.clearStorageData(),
    getLoginParams: async (redirectUri) => ({
      sign: await signService.getSign(),
      clientId: sysConfig.appId,
      userAgent: runFacts.userAgent,
      deviceType: 2,
      deviceId: await getDeviceId(),
      redirectUri,
    }),
    onOffline: tell(RENDERER_EVENTS.LOGIN_OFFLINE),
    onFailed: tell(RENDERER_EVENTS.LOGIN_FAILED),
    onResult: tell(RENDERER_EVENTS.LOGIN_RESULT),
    openWindow: (address) => {
      // The view doesn't wait for the window, so a failure has to be caught here or it would be an
      // unhandled rejection.
      window.show(address).catch((error: unknown) => log.error('The sign-in page could not open a window:', error));
    },
  });
  messages.on(MAIN_EVENTS.SIGN_DATA_CHANGED, (_sender, { userCountryCode }) => {
    // A message without a country changes nothing; the last one given stays in use.
    if (userCountryCode) signService.updateUserCountryCode(userCountryCode);
  });
  messages.on(MAIN_EVENTS.SHOW_LOGIN_VIEW, (_sender, ...request) => void view.open(...request));
  // The view is removed here on the page's word that it has the result, not at the moment the
  // result is sent.
  messages.on(MAIN_EVENTS.LOGIN_RESULT_TAKEN, () => view.remove());
}

/** `ORVANE_DEVICE_ACCOUNT=name:password` gives this machine an account of the local service. */
function deviceAccount(): DeviceAccount | undefined {
  // The name ends at the first colon, so the password may contain more: `lena:a:b` gives `lena`
  // and `a:b`. Without a match both stay undefined.
  const [, account, password] = /^([^:]+):(.+)$/.exec(process.env.ORVANE_DEVICE_ACCOUNT ?? '') ?? [];
  // The configurations made by `remote` set no `localService`, so the variable has no effect
  // there.
  if (!sysConfig.localService || !account || !password) return undefined;
  return {
    codeAddress: new URL('code', serviceAddresses(sysConfig.localService).accountCenterLink).href,
    account,
    password,
  };
}
