/*
 * Derives the addresses of a deployed environment from two host names, one of the service and one
 * of the account system. The environment's name is checked first, so an unknown one ends in an
 * error that lists the names that would do.
 */
import type { Environment, SysConfig } from '@/common/sysConfig';
import { loginScope, oauthLoginUrl, sharedValues } from './shared.ts';

/** Hosts of the service's real environments. They are settings: whoever runs the service puts its own names here. */
const HOSTS: Record<Exclude<Environment, 'dev'>, { service: string; account: string }> = {
  prod: { service: 'orvane.example', account: 'quandor.example' },
  mirror: { service: 'mirror.orvane.example', account: 'mirror.quandor.example' },
  security: { service: 'security.orvane.example', account: 'security.quandor.example' },
};

export function remote(environment: string): SysConfig {
  if (!isKnown(environment)) throw new Error(`There is no environment "${environment}", only dev, ${Object.keys(HOSTS).join(', ')}.`);
  const { service, account } = HOSTS[environment];
  const scopes = loginScope(`https://www.${account}`);
  return {
    ...sharedValues,
    environment,
    mainSite: `https://www.${service}`,
    oauthLoginUrl: oauthLoginUrl(`https://oauth-login.${account}/oauth2/v2/authorize`, scopes),
    reportSDKUrl: `https://metrics.${service}:443/webv4`,
    conferenceUrl: `https://conference.${service}`,
    liveUrl: `https://live.${service}`,
    snsGroupUrl: `https://sns.${service}/SNS/client/`,
    CustomerServiceEmail: `support@${service}`,
    certWhiteList: { [`*.${service}`]: [], [`*.cloud.${account}`]: [], [`*.${account}`]: [] },
    userAgreementUrl: `https://www.${service}/agreement/user.html?`,
    OrvaneAgreementUrl: `https://www.${service}/agreement/privacy.html?`,
    loginScope: scopes,
    accountCenterLink: `https://account.${account}/AMW/portal/userCenter/index.html#/security`,
    accountCenterDomain: `https://.account.${account}`,
  };
}

/**
 * Only own keys count: `toString`, which every object inherits, is refused, where the `in`
 * operator would let it through. The type guard is what allows `HOSTS[environment]` above.
 */
const isKnown = (environment: string): environment is keyof typeof HOSTS => Object.hasOwn(HOSTS, environment);
