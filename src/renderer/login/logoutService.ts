import type { Endpoints } from '@/common/login/endpoints';
import type { MainLogoutService } from '@/common/login/services';
import { usageEvents } from '@/common/usageEvents';
import { ACCOUNT } from '@/framework/common/account';
import { BI_NAMESPACE, BI_REPORTER } from '@/framework/common/reporter';
import { serviceKey, type Remote } from '@/framework/common/service';
import { eventBus, injector, scopedLogger, stateStore } from '@/framework/renderer';
import { useAccountStore } from '../store/account';
import { useRootStore } from '../store/root';
import { reportLogOut } from './usageEvents';

const log = scopedLogger('logout.renderer');

export interface LogoutParts {
  endpoints: Pick<Endpoints, 'clientLogout'>;
  mainLogout: Remote<MainLogoutService>;
  /** Ends what the sign-in service still does for the session. */
  cleanLogin(): void;
  open(path: string): Promise<unknown>;
}

/** Signs out. On this machine that always succeeds, whatever the server says. */
export class LogoutService {
  #running?: Promise<void>;

  constructor(private readonly parts: LogoutParts) {}

  /** Ends when everything has been left, and the path is shown if one is given. It never fails. */
  async logout(path?: string): Promise<void> {
    this.#running ??= this.leave().finally(() => (this.#running = undefined));
    await this.#running;
    if (path) await this.parts.open(path);
  }

  private async leave(): Promise<void> {
    log.info('Start logout');
    try {
      usageEvents.reportOnlineTime(2);
      await this.logoutServer();
    } catch (error) {
      log.error('Logout server: ', error);
    }
    this.logoutClient();
    log.info('Trigger orvane-logout event.');
    eventBus.emit('orvane-logout');
    this.forgetAccount();
  }

  async logoutServer(): Promise<void> {
    log.info('Logout server');
    const { accessToken, sessionId } = injector.get(ACCOUNT)!.getAccountInfo();
    const start = Date.now();
    try {
      await this.parts.endpoints.clientLogout(accessToken, sessionId);
      reportLogOut(start);
    } finally {
      this.parts.cleanLogin();
    }
  }

  logoutClient(): void {
    log.info('Logout client');
    stateStore().setItem('account.orvane-account-session', '', true);
    sessionStorage.removeItem('sessionId');
    sessionStorage.removeItem('cookie');
    void this.parts.mainLogout.quit();
    useRootStore().logoutClient();
  }

  /** Comes last: handlers of `orvane-logout` still read the tokens with which they sign out of their own servers. */
  private forgetAccount(): void {
    const nobody = { accessToken: '', sessionId: '', blocklist: [], tabInfo: [], sid: 0, userInfo: {} };
    injector.get(ACCOUNT)!.setAccountInfo(nobody);
    // Another window may have renewed the token meanwhile, and the session was stored again.
    stateStore().setItem('account.orvane-account-session', '', true);
    useAccountStore().updateReSignAgrInfo([]);
    injector.get(BI_REPORTER, BI_NAMESPACE)?.awaitChoice?.();
  }
}

/** The sign-out service of the main window in its injector. */
export const LOGOUT_SERVICE = serviceKey<LogoutService>('logoutService');
