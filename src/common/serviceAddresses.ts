/** The port that clients look for the local service on when nothing else is said. */
export const DEFAULT_PORT = 18730;

/** A client, or what starts it, keeps one request to this path open for as long as it needs the service. */
export const PRESENCE_PATH = '/presence';

/** Where each server lives on the one port. */
export const PREFIX = {
  store: '/store',
  web: '/web',
  classroom: '/classroom',
  sns: '/sns',
  im: '/im',
  mts: '/mts',
  keyindex: '/keyindex',
  logservice: '/logservice',
  metrivo: '/metrivo',
  account: '/account',
  conference: '/conference',
  live: '/live',
} as const;

/**
 * The base address of every server, by the names under which the route service and the configuration know them.
 * `base` is the service's own address, without a slash at its end.
 */
export function serviceAddresses(base = `http://127.0.0.1:${DEFAULT_PORT}`) {
  const at = (server: keyof typeof PREFIX, path = '') => base + PREFIX[server] + path;
  return {
    STORE: at('store'),
    UC: at('store'),
    WEB: at('web'),
    DES: at('classroom'),
    SNS: at('sns'),
    ckmServerUrl: at('sns', '/SNS/'),
    mtsServerUrl: at('mts'),
    trsServerUrl: at('im', '/TRSServer/GetRoute'),
    trsV2ServerUrl: at('im', '/TRSServer/v2/GetRoute'),
    keyindexRoot: at('keyindex', '/'),
    logserviceRoot: at('logservice'),
    metrivoRoot: at('metrivo'),

    mainSite: at('web'),
    snsGroupUrl: at('sns', '/SNS/client/'),
    reportSDKUrl: at('metrivo', '/webv4'),
    /** Without its query. */
    oauthAuthorize: at('account', '/oauth2/v2/authorize'),
    userAgreementUrl: at('web', '/agreement/user?'),
    OrvaneAgreementUrl: at('web', '/agreement/privacy?'),
    accountCenterLink: at('account', '/centre'),
    portraits: at('account', '/portraits'),
    conferenceUrl: at('conference'),
    liveUrl: at('live'),
  };
}

export type ServiceAddresses = ReturnType<typeof serviceAddresses>;
