import { createPinia, setActivePinia } from 'pinia';
import type { AccountSDKService, MainLogoutService } from '@/common/login/services';
import { clientApiWorld, type Reply } from '@/common/login/testing';
import { readDeviceWith } from '@/framework/common/device';
import type { Remote } from '@/framework/common/service';
import { eventBus } from '@/framework/renderer';
import { AgreementCheck } from './agreements';
import { LoginHelper } from './loginHelper';
import { LoginService } from './loginService';
import { LogoutService } from './logoutService';
import { createRefreshAT } from './refreshAT';

/**
 * The sign-in with all its own parts, between a server that answers as told (`clientApiWorld`) and a window that
 * writes down what it is to show.
 */
export function signInWorld(server: Record<string, Reply | Reply[]> = {}) {
  setActivePinia(createPinia());
  eventBus.removeAllListeners();
  readDeviceWith(async () => ({ uuid: 'device', model: '' }));
  const api = clientApiWorld(server);
  const { endpoints, signService, requests } = api;
  const helper = new LoginHelper(endpoints, signService);

  /** Routes and dialogs, in order. */
  const shown: string[] = [];
  const sent: unknown[][] = [];
  const open = async (path: string) => void shown.push(path);
  const alertReLogin = () => void shown.push('expired');
  const cipher = {
    tranEncrypt: async (text: string) => `<${text}>`,
    tranDecrypt: async (stored: string) => {
      if (!stored.startsWith('<')) throw new Error('Not encrypted here');
      return stored.slice(1, -1);
    },
  };
  const agreements = new AgreementCheck({ endpoints, cipher, showTerms: () => open('/agreement') });
  const refreshAT = createRefreshAT(helper, alertReLogin);

  /** Answers of the account client module's wrapper. */
  const accountSDK = { status: 'OAUTH_SERVICE_IS_NOT_INSTALL', signIn: 'OAUTH_OK', same: 'OAUTH_OK', signIns: 0 };
  const sdkService = {
    getServiceStatus: async () => [accountSDK.status],
    initService: async () => [accountSDK.status],
    uninit: async () => ['OAUTH_OK'],
    signIn: async () => {
      accountSDK.signIns++;
      return [accountSDK.signIn];
    },
    hasAccountChanged: async () => [accountSDK.same],
    onLogin: () => undefined,
  } as unknown as Remote<AccountSDKService>;

  let loadFeatures: () => void = () => undefined;
  const world = {
    features: Promise.resolve() as Promise<void>,
    /** The features of the window take their time; the result lets them come. */
    holdFeatures() {
      world.features = new Promise((resolve) => (loadFeatures = resolve));
      return () => loadFeatures();
    },
  };
  const routes = {
    getRzp: (_app: string, country: string) =>
      country && country !== 'ZZ' ? { STORE: `https://${country}`, ROOT: `https://root.${country}` } : undefined,
    getRzpDefault: () => ({ STORE: 'https://default' }),
  };

  const login: LoginService = new LoginService({
    endpoints,
    signService,
    helper,
    agreements,
    accountSDK: sdkService,
    cipher,
    routes,
    page: { send: ({ name }, ...args) => void sent.push([name, ...args]) },
    refreshAT,
    open,
    logout: (path) => logout.logout(path),
    alertLoginFailed: async (key) => void shown.push(key),
    showLoadingMask: () => () => undefined,
    prepareFeatures: () => void sent.push(['before-login']),
    featuresLoaded: () => world.features,
  });
  const logout = new LogoutService({
    endpoints,
    mainLogout: { quit: async () => [undefined] } as unknown as Remote<MainLogoutService>,
    cleanLogin: () => login.clean(),
    open,
  });
  const methods = () => requests.map(({ method }) => method.replace('client.', ''));
  return Object.assign(world, {
    ...api,
    login,
    logout,
    refreshAT,
    agreements,
    accountSDK,
    methods,
    shown,
    sent,
  });
}
