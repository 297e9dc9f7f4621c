import { SessionIdInvalidMsg } from '@/common/login/endpoints';
import { ACCOUNT, type AT } from '@/framework/common/account';
import { injector, scopedLogger } from '@/framework/renderer';
import type { LoginHelper } from './loginHelper';

const log = scopedLogger('account');
const TRIES = 3;

/** Gives this window's `refreshAT`, which renews the access token for every window. */
export function createRefreshAT(
  helper: Pick<LoginHelper, 'getLoginAT'>,
  alertReLogin: () => unknown,
) {
  /**
   * Completes with the new tokens. `moduleName` names the caller in the log. A session that the server no longer
   * accepts leads to the sign-in dialog; what arrives after signing out is dropped.
   */
  return async function refreshAT(moduleName: string): Promise<AT> {
    if (!moduleName) throw new Error('refreshAT failed, parameter moduleName is required');
    const account = injector.get(ACCOUNT)!;
    const { sessionId, accessToken } = account.getAT();
    const { userId } = account.getAccountInfo().userInfo;
    if (!sessionId) throw new Error('Nobody is signed in');
    log.info(`${moduleName} refreshAT start`);

    for (let tries = 1; ; tries++) {
      try {
        const renewed = await helper.getLoginAT(sessionId, accessToken);
        if (account.getAccountInfo().userInfo.userId !== userId) throw new Error('Signed out meanwhile');
        const at: AT = { accessToken: renewed.accessToken, sessionId: renewed.sessionId, sid: renewed.sid };
        account.setAT(at);
        log.info(`${moduleName} refreshAT success`);
        return at;
      } catch (error) {
        // Somebody has signed out, or in again: this session is nobody's any more.
        const isOutdated = account.getAT().sessionId !== sessionId;
        const sessionInvalid = error instanceof Error && error.message === SessionIdInvalidMsg;
        if (!isOutdated && !sessionInvalid && tries < TRIES) continue;
        log.error(`${moduleName} refreshAT failed:`, error);
        if (sessionInvalid && !isOutdated) alertReLogin();
        throw error;
      }
    }
  };
}
