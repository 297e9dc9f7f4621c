import { RZP_SERVICE, rzpUtil } from '@/common/rzpUtil';
import { sysConfig } from '@/common/sysConfig';
import { ACCOUNT } from '@/framework/common/account';
import { injector } from '@/framework/common/injector';
import { stateStore } from '@/framework/common/stores';

/** Where the servers of the social network are, and what opens them. */
export interface SnsAccess {
  accessToken(): string;
  /** The base of the user's own server, or of a country's; it ends with a slash. */
  baseOf(country?: string): string;
}

export const snsAccess: SnsAccess = {
  accessToken: () => injector.get(ACCOUNT)!.getAT().accessToken,
  baseOf(country) {
    const addresses = country
      ? rzpUtil.getRzp('OrvanePC', country, RZP_SERVICE.ONLINE_COURSE)
      : stateStore().getItem('my.rzp')?.onlineUrl;
    return addresses?.SNS ? `${addresses.SNS}/SNS/client/` : sysConfig.snsGroupUrl;
  },
};
