/*
 * Builds the configuration for a service on this machine. The page and sign-in addresses come from
 * one call of `serviceAddresses`, and the same list of scopes goes into both `oauthLoginUrl` and
 * `loginScope`, so the two agree.
 */
import type { SysConfig } from '@/common/sysConfig';
import { serviceAddresses } from '../../common/serviceAddresses.ts';
import { loginScope, oauthLoginUrl, sharedValues } from './shared.ts';

/** Everything on the local service, whose address `ORVANE_SERVICE` names where it isn't the usual one. */
export function dev(): SysConfig {
  const localService = process.env.ORVANE_SERVICE;
  const at = serviceAddresses(localService);
  const scopes = loginScope('https://www.quandor.example');
  return {
    ...sharedValues,
    environment: 'dev',
    localService: localService ?? at.STORE.slice(0, -'/store'.length),
    mainSite: at.mainSite,
    oauthLoginUrl: oauthLoginUrl(at.oauthAuthorize, scopes),
    reportSDKUrl: at.reportSDKUrl,
    conferenceUrl: at.conferenceUrl,
    liveUrl: at.liveUrl,
    snsGroupUrl: at.snsGroupUrl,
    CustomerServiceEmail: 'support@orvane.example',
    certWhiteList: {},
    userAgreementUrl: at.userAgreementUrl,
    OrvaneAgreementUrl: at.OrvaneAgreementUrl,
    loginScope: scopes,
    accountCenterLink: at.accountCenterLink,
    accountCenterDomain: at.mainSite,
  };
}
