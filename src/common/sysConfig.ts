/** What differs between the server environments. The environment is fixed when the application is built. */
export interface SysConfig {
  environment: Environment;
  /** The service's main web site. */
  mainSite: string;
  /** Last path part of the sign-in view's redirect address. */
  oauthLoginParam: string;
  /** The account provider's authorisation address; ends in "redirect_uri=", whose value the sign-in adds. */
  oauthLoginUrl: string;
  oauthClientId: string;
  appId: string;
  /** The analytics collector. */
  reportSDKUrl: string;
  INVALID_FILE_NAME: readonly string[];
  INVALID_CHAR: readonly string[];
  /** The meeting server. */
  conferenceUrl: string;
  /** The server of live lessons. */
  liveUrl: string;
  /** The social-network service where the route service names none. */
  snsGroupUrl: string;
  clientVersion: number;
  CustomerServiceEmail: string;
  reportSwitch: number;
  deskTopAboutAgreement: readonly number[];
  IMMsgEncrypt: boolean;
  rzpBase: { appNameMap: Readonly<Record<string, string>> };
  defaultLogLevel: string;
  /**
   * Certificate subjects with their pinned keys (SHA-256 in Base64), for servers that nobody vouches for. The browser isn't
   * told and so refuses them: it would also let in whoever merely appends a pinned certificate to their own.
   */
  certWhiteList: Readonly<Record<string, readonly string[]>>;
  /** Both end in "?"; the query is added when they are opened. */
  userAgreementUrl: string;
  OrvaneAgreementUrl: string;
  /** The update feed, below the store's base address. */
  publishUrl: string;
  loginScope: readonly string[];
  accountCenterLink: string;
  /** Cookie domain of the account centre, as an address whose host begins with ".". */
  accountCenterDomain: string;
  isNeedSNSCsrfToken?: number;
  encryptionKey?: string;
  /** Goes into the digest with which friends are added by account; the service checks it. */
  accountDigestSalt: string;
  /** The `dev` environment's local service, which stands for every server. */
  localService?: string;
}

export type Environment = 'dev' | 'mirror' | 'prod' | 'security';

/** The same values in the controller and in every page. Filled once at the start of each process. */
export const sysConfig = {} as Readonly<SysConfig>;

export function fixSysConfig(values: SysConfig): void {
  Object.freeze(Object.assign(sysConfig, values));
}
