import type { ServiceAddresses } from '../rzpUtil';

/** The servers of the signed-in user's country. Missing where the route service names none. */
export interface RouteUrls {
  /** The product service, on which the client API and the sign-in stand. */
  loginUrl?: string;
  imUrl?: ServiceAddresses;
  keyIndexUrl?: ServiceAddresses;
  onlineUrl?: ServiceAddresses;
  /** The whole address of the client API. */
  userInfoUrl?: string;
  userInfo?: string;
  logUrl?: string;
}

declare module '@/framework/common/stores' {
  interface StateValues {
    'my.rzp': RouteUrls;
    /** Persisted before a sign-in, when the country's other servers aren't known yet. */
    'my.rzp.loginUrl': string | undefined;
    'my.rzp.userInfoUrl': string | undefined;
    'my.rzp.userInfo': string | undefined;
  }
}

export const CLIENT_API_PATH = '/teamspace/api/clientApi';
