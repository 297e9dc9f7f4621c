import { ACCOUNT_SERVICES } from '@/framework/common/account';
import type { ServiceEvent } from '@/framework/common/events';
import { serviceKey } from '@/framework/common/service';
import { MAIN_WINDOW } from '@/framework/common/windows';

/** What the account client module answers, by its numbers. */
export const OAUTH_RESULTS = {
  '-1': 'OAUTH_UNKNOWN',
  0: 'OAUTH_OK',
  1: 'OAUTH_ALLOC_MEMORY_FAILED',
  2: 'OAUTH_NOT_IMPLEMENT',
  3: 'OAUTH_INTERNAL_ERROR',
  4: 'OAUTH_TIME_OUT',
  5: 'OAUTH_INVALID_PARAMETER',
  6: 'OAUTH_IS_NOT_LOGIN',
  7: 'OAUTH_NET_ERROR',
  8: 'OAUTH_OTHER_ERROR',
  9: 'OAUTH_CANNOT_PROVIDE_SERVICE',
  10: 'OAUTH_GET_CODE_FAILED',
  11: 'OAUTH_IS_NOT_FIT',
  12: 'OAUTH_SERVICE_IS_NOT_INSTALL',
  13: 'OAUTH_SERVICE_VERSION_IS_EARLIER',
  14: 'OAUTH_SERVICE_VERSION_IS_LATER',
  2001: 'OAUTH_IS_NOT_LOGIN_CHECK',
  2008: 'OAUTH_IS_NOT_PERMISSION',
} as const;

/** Nothing for a number that has no name. */
export type OAuthResult = (typeof OAUTH_RESULTS)[keyof typeof OAUTH_RESULTS] | undefined;

/** The owner's own sign-in on this machine, by the account client module. No call throws; every end has a name. */
export interface AccountSDKService {
  /** The name of the last initialisation; empty before one and after `uninit`. */
  getServiceStatus(): OAuthResult | '';
  init(): OAuthResult;
  uninit(): OAuthResult;
  /** Initialises the module and listens to its sign-ins. */
  initService(): OAuthResult;
  signIn(): OAuthResult;
  hasAccountChanged(userId: string): OAuthResult;
  openAccountCenter(): OAuthResult;
  /** 0 signed out there, 1 signed in (without a code: not yet), 2 needs the sign-in page, all else a failure. */
  readonly onLogin: ServiceEvent<[code: number | string, authCode?: string]>;
}

/** The controller's part of signing out. */
export interface MainLogoutService {
  /** Ends what the tray shows and clears the sign-in's cookies and page storage. */
  quit(): Promise<void>;
  clearStorageData(): Promise<void>;
}

export const ACCOUNT_SDK = serviceKey<AccountSDKService>(ACCOUNT_SERVICES.ACCOUNTSDK, {
  getServiceStatus: MAIN_WINDOW,
  init: MAIN_WINDOW,
  uninit: MAIN_WINDOW,
  initService: MAIN_WINDOW,
  signIn: MAIN_WINDOW,
  hasAccountChanged: MAIN_WINDOW,
  openAccountCenter: MAIN_WINDOW,
  onLogin: MAIN_WINDOW,
});
export const MAIN_LOGOUT = serviceKey<MainLogoutService>(ACCOUNT_SERVICES.LOGOUT, {
  quit: MAIN_WINDOW,
  clearStorageData: MAIN_WINDOW,
});
