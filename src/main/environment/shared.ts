/*
 * Holds the values that all environments share and builds the two that depend on the account host.
 * Callers pass the result of `loginScope` on to `oauthLoginUrl`.
 */
import type { SysConfig } from '@/common/sysConfig';

const REFUSED_CHARACTERS = [...'\\/:*?"<>|&\'[]$%+#`,;=^@'];
const APP_ID = '101993171';

const SCOPE_PATHS = [
  '/auth/account/country',
  '/auth/drive',
  '/auth/account/age.range',
  '/auth/account/base.profile',
  '/auth/account/guardian.uid',
  '/auth/account/guardian.account',
  '/auth/account/nickname',
  '/auth/account/accountlist.anonymous',
];

/** The values that are the same everywhere. */
export const sharedValues = {
  oauthLoginParam: 'pclogin',
  oauthClientId: APP_ID,
  appId: APP_ID,
  INVALID_FILE_NAME: REFUSED_CHARACTERS,
  INVALID_CHAR: REFUSED_CHARACTERS,
  clientVersion: 10004100,
  reportSwitch: 1,
  deskTopAboutAgreement: [10086, 243, 281],
  IMMsgEncrypt: true,
  rzpBase: { appNameMap: { fennick: 'fennicknow', OrvanePC: 'OrvanePC', lernavo: 'lernavoOnlineClass' } },
  defaultLogLevel: 'Info',
  publishUrl: '/Orvane_PC/release/',
  // Whoever runs the service puts its own here.
  accountDigestSalt: '7C1E04B95AD3F2688E60C7A41B9F35D20D84E6F7A95B13C26E7AF0185D42B3C9',
} as const satisfies Partial<SysConfig>;

export function loginScope(scopeHost: string): string[] {
  return SCOPE_PATHS.map((path) => scopeHost + path);
}

/**
 * The address ends in `redirect_uri=` without a value, so whatever is appended becomes the
 * redirect address and has to be encoded for a query.
 */
export function oauthLoginUrl(authorizeAddress: string, scopes: readonly string[]): string {
  // Scopes are encoded one by one and then joined with a bare `+`, which a form-encoded query
  // reads as a space; encoding the joined text would turn it into `%2B`.
  const scope = scopes.map(encodeURIComponent).join('+');
  return `${authorizeAddress}?response_type=code&client_id=${APP_ID}&scope=${scope}&access_type=offline&redirect_uri=`;
}
