import { Account, ACCOUNT, ACCOUNT_SERVICE, type AccountInfo, type AccountService, type AT } from '../common/account';
import { attach, eventBus } from '../common/events';
import { injector } from '../common/injector';
import { scopedLogger } from '../common/logger';
import { stateStore } from '../common/stores';
import { tranEncrypt } from './cipher';
import { server } from './server';

export const ACCOUNT_EVENTS = {
  AT_UPDATED: 'AT-updated',
  ACCOUNT_INFO_UPDATED: 'account-info-updated',
} as const;

const log = scopedLogger('account');

declare module '../common/events' {
  interface BusEvents {
    'AT-updated': [at: AT, senderId: number | null];
    'account-info-updated': [info: AccountInfo, senderId: number | null];
  }
}

/** The master of the account record. The record lives in memory; the session is kept for signing in again. */
export class MainAccount extends Account implements AccountService {
  readonly onAccountInfoUpdated = attach(eventBus, ACCOUNT_EVENTS.ACCOUNT_INFO_UPDATED);
  readonly onATUpdated = attach(eventBus, ACCOUNT_EVENTS.AT_UPDATED);

  override setAccountInfo(info: Partial<AccountInfo>, senderId: number | null = null): void {
    this.setAttrs(info);
    if (info.sessionId || info.userInfo) this.keepSession();
    eventBus.emit(ACCOUNT_EVENTS.ACCOUNT_INFO_UPDATED, this.accountInfo, senderId);
  }

  /** Refuses a renewal that ends only after somebody has signed out. */
  override setAT(at: AT, senderId: number | null = null): void {
    if (!this.accountInfo.sessionId) throw new Error('Nobody is signed in');
    this.setAttrs(at);
    if (at.sessionId) this.keepSession();
    eventBus.emit(ACCOUNT_EVENTS.AT_UPDATED, at, senderId);
  }

  private keepSession(): void {
    const { sessionId, userInfo } = this.accountInfo;
    const { userId } = userInfo;
    if (!sessionId || !userId) return;
    Promise.all([tranEncrypt(userId), tranEncrypt(sessionId)]).then(
      ([storedUser, storedSession]) => {
        // Another session may have begun meanwhile, or this one have ended.
        if (this.accountInfo.sessionId !== sessionId || this.accountInfo.userInfo.userId !== userId) return;
        const session = { userId: storedUser, sessionId: storedSession };
        stateStore().setItem('account.orvane-account-session', session, true);
      },
      (error: unknown) => log.error('The session could not be kept for the next start:', error),
    );
  }
}

/** Offers the account to the windows. */
export function initMain(): void {
  const account = new MainAccount();
  server.registerService(ACCOUNT_SERVICE, account);
  injector.register(ACCOUNT, account);
}
