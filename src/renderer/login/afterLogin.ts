import type { Endpoints } from '@/common/login/endpoints';
import { ACCOUNT, type AT, type UserInfo } from '@/framework/common/account';
import type { StoredValueCipher } from '@/framework/common/cipher';
import { BI_NAMESPACE, BI_REPORTER } from '@/framework/common/reporter';
import { eventBus, injector, scopedLogger, stateStore } from '@/framework/renderer';
import { useAppStore } from '../store/app';
import { useRootStore } from '../store/root';
import { setRouteUrls, type ServerParts } from './countryServers';
import { keepFresh, type RenewalParts } from './keepFresh';
import type { SignInRecord } from './signInRecord';

const log = scopedLogger('loginService');

export interface SignedInParts extends ServerParts, RenewalParts {
  endpoints: RenewalParts['endpoints'] & Pick<Endpoints, 'getUserSettings'>;
  cipher: StoredValueCipher;
  /** Ends when the features can hear of the sign-in; fails when they can't be loaded. */
  featuresLoaded(): Promise<void>;
}

/** Brings all windows into the signed-in state, which holds until the signal. */
export async function afterLogin(parts: SignedInParts, record: SignInRecord, signal: AbortSignal): Promise<void> {
  const { userInfo, sid, accessToken, sessionId, blocklist = [], tabInfo = [] } = record;
  const [userAccountId] = await Promise.all([parts.cipher.tranEncrypt(userInfo.userId), parts.featuresLoaded()]);
  signal.throwIfAborted();

  setRouteUrls(parts, userInfo.userCountryCode);
  const account = injector.get(ACCOUNT)!;
  account.setAccountInfo({ sessionId, accessToken, blocklist, tabInfo, userInfo, sid });
  account.setAT({ sessionId, accessToken, sid });
  stateStore().setItem('account.userAccountId', userAccountId, true);
  stateStore().setItem('account.blocklist', blocklist, true);
  useRootStore().updateUserInfo(userInfo);
  useAppStore().updateIsShowMenu(true);
  keepFresh(parts, signal);
  void applyAnalyticsSwitch(parts, userInfo, { sessionId, accessToken });
  log.info('Trigger orvane-login event.');
  eventBus.emit('orvane-login');
  log.info('Login process end');
}

async function applyAnalyticsSwitch(
  { endpoints }: SignedInParts,
  user: UserInfo,
  tokens: Pick<AT, 'sessionId' | 'accessToken'>,
): Promise<void> {
  try {
    const { biSwitch } = await endpoints.getUserSettings(tokens);
    await injector.get(BI_REPORTER, BI_NAMESPACE)?.switchBIReporterStatus?.({
      analyticsSwitch: parseInt(String(biSwitch), 10),
      userId: user.userId,
      country: user.countryCode,
    });
    eventBus.emit('get-analytics-switch');
  } catch (error) {
    log.error("The person's choice about usage reports could not be applied:", error);
  }
}
