import type { ServiceEvent } from './events';
import { serviceKey } from './service';
import { MAIN_WINDOW, PERSON_WINDOWS } from './windows';

/** The user's profile, as the client API gives it. */
export interface UserInfo {
  userId: string;
  nickName: string;
  /** Shown where there is no `nickName`. */
  loginUserName: string;
  /** Address of the picture; empty without one. */
  portraitIcon: string;
  /** Country of the account; becomes the home country and selects the servers. */
  userCountryCode: string;
  countryCode: string;
  /** Service country of classroom and live sessions. */
  homeCountry: string;
  /** 1 China, 5 Asia, Africa and Latin America, 7 Europe, 8 Russia. */
  siteId: number;
  userSiteId: number;
  /** 1 or 2 marks a minor (`isMinor`). */
  ageGroupFlag: number;
}

/** By the account's `ageGroupFlag`. */
export const isMinor = (ageGroup: number | undefined) => ageGroup === 1 || ageGroup === 2;

/** The token part of the account. */
export interface AT {
  accessToken: string;
  sessionId: string;
  /** Time of the last sign-in or token fetch, in milliseconds. */
  sid: number;
}

/** The signed-in account. */
export interface AccountInfo extends AT {
  /** Functions that are switched in the user's country. */
  blocklist: { id: string; state: number }[];
  tabInfo: unknown[];
  /** Empty while nobody is signed in. */
  userInfo: Partial<UserInfo>;
}

/** The login reply's `loginState`. */
export const LOGIN_STATE = {
  NORMAL: 0,
  NEW_USER: 1,
  STOP_SERVICE: 2,
  ADDRESS_NOT_SUPPORT: 3,
  ADDRESS_INCONSISTENT: 4,
  USER_BANNED: 5,
  SITE_NOT_SUPPORT: 6,
} as const;

export const ACCOUNT_SERVICES = {
  ACCOUNT: 'orvane-account',
  ACCOUNTSDK: 'orvane-accountSDK',
  LOGOUT: 'orvane-logout',
} as const;

const noAccount = (): AccountInfo => ({
  accessToken: '',
  sessionId: '',
  blocklist: [],
  tabInfo: [],
  sid: 0,
  userInfo: {},
});

const FIELDS = Object.keys(noAccount()) as (keyof AccountInfo)[];

/** The account as every process holds it. */
export abstract class Account {
  readonly accountInfo: AccountInfo = noAccount();

  constructor(initial: Partial<AccountInfo> = {}) {
    this.setAttrs(initial);
  }

  /** Takes over the account's own fields and ignores all others. */
  setAttrs(partial: Partial<AccountInfo>): void {
    for (const field of FIELDS) {
      if (Object.hasOwn(partial, field)) Object.assign(this.accountInfo, { [field]: partial[field] });
    }
  }

  /** The record itself: to be read, and changed only through this object. */
  getAccountInfo(): AccountInfo {
    return this.accountInfo;
  }

  getAT(): AT {
    const { accessToken, sessionId, sid } = this.accountInfo;
    return { accessToken, sessionId, sid };
  }

  /** Changes the record here and in every other process. */
  abstract setAccountInfo(info: Partial<AccountInfo>): void;
  abstract setAT(at: AT): void;
}

/** The controller's account as its service. The sender is the window that made a change, null for the controller. */
export interface AccountService {
  getAccountInfo(): AccountInfo;
  setAccountInfo(info: Partial<AccountInfo>, senderId?: number | null): void;
  setAT(at: AT, senderId?: number | null): void;
  readonly onAccountInfoUpdated: ServiceEvent<[info: AccountInfo, senderId: number | null]>;
  readonly onATUpdated: ServiceEvent<[at: AT, senderId: number | null]>;
}
export const ACCOUNT_SERVICE = serviceKey<AccountService>(ACCOUNT_SERVICES.ACCOUNT, {
  getAccountInfo: PERSON_WINDOWS,
  setAccountInfo: MAIN_WINDOW,
  setAT: PERSON_WINDOWS,
  onAccountInfoUpdated: PERSON_WINDOWS,
  onATUpdated: PERSON_WINDOWS,
});

/** Name and type of this process's account in the injector. */
export const ACCOUNT = serviceKey<Account>(ACCOUNT_SERVICES.ACCOUNT);
