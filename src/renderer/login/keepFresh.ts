import { SessionIdInvalidMsg, type Endpoints } from '@/common/login/endpoints';
import type { SignService } from '@/common/login/signService';
import { ACCOUNT, type AT } from '@/framework/common/account';
import { eventBus, injector, scopedLogger } from '@/framework/renderer';
import { useRootStore } from '../store/root';
import { mayPass, serversReturn } from './serversReturn';

const log = scopedLogger('loginService');

const REFRESH_PERIOD = 55 * 60 * 1000;
/** Timers rest while the computer sleeps, and tokens age: the clock says when it is time. */
const LOOK = 1_000;

export interface RenewalParts {
  endpoints: Pick<Endpoints, 'requestUserInfo'>;
  signService: SignService;
  /** Tells the person itself when the session is over. */
  refreshAT(moduleName: string): Promise<AT>;
}

/** Renews token and profile of whoever is signed in, until the signal or until the server refuses the session. */
export function keepFresh(parts: RenewalParts, signal: AbortSignal): void {
  let isRenewing = false;
  let renewedAt = Date.now();
  const timer = setInterval(async () => {
    if (isRenewing || Math.abs(Date.now() - renewedAt) < REFRESH_PERIOD) return;
    isRenewing = true;
    renewedAt = Date.now();
    if (!(await renew(parts, signal))) clearInterval(timer);
    isRenewing = false;
  }, LOOK);
  signal.addEventListener('abort', () => clearInterval(timer));
}

/** Servers that are away are asked again until they answer, others at the next renewal. False once the session is over. */
async function renew(parts: RenewalParts, signal: AbortSignal): Promise<boolean> {
  for (;;) {
    try {
      await refreshInfo(parts, signal);
      return true;
    } catch (error) {
      if (signal.aborted || (error as Error).message === SessionIdInvalidMsg) return false;
      if (!mayPass(error) || !(await serversReturn(parts.signService, signal, true))) return true;
    }
  }
}

async function refreshInfo({ refreshAT, endpoints }: RenewalParts, signal: AbortSignal): Promise<void> {
  try {
    const { accessToken } = await refreshAT('base');
    const userInfo = await endpoints.requestUserInfo(accessToken);
    signal.throwIfAborted();
    injector.get(ACCOUNT)!.setAccountInfo({ userInfo });
    useRootStore().updateUserInfo(userInfo);
  } catch (error) {
    log.error('Exception occured when refreshInfo.', error);
    throw error;
  }
  eventBus.emit('orvane-refreshToken');
  eventBus.emit('orvane-loginSns');
}
