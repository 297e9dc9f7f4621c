import { usageEvents } from '@/common/usageEvents';
import { scopedLogger } from '@/framework/common/logger';
import { stateStore } from '@/framework/common/stores';
import { CONNECTION_CODE, type ConnectionFailure, type ImRoutes } from '@/platform/im/common/types';
import type { MessageDatabase } from '../../common/database';
import type { ImsnsStore } from '../store';
import { imAccountInfo } from './accountInfo';
import type { IMSDK } from './IMSDK';

const log = scopedLogger('IM', 'imsns');

/** So many failed logins in a row are followed by another one at once. Then only the module goes on trying. */
const RETRIES = 3;
/** Milliseconds for which a failed login is still shown as one on its way. */
const PAUSE = 1000;

export interface LoginParts {
  userId: string;
  sdk: IMSDK;
  store: ImsnsStore;
  database: Pick<MessageDatabase, 'failAllSending'>;
  over: AbortSignal;
  accessToken(): string;
  /** The new token comes back through `setAccountInfo`. */
  refreshToken(): Promise<unknown>;
  /** The version up to which messages are stored. */
  lastVersion(): Promise<number | undefined>;
  signedInElsewhere(deviceKind?: string): void;
  networkBroken(): void;
}

/** Keeps one signed-in person logged in to the message server. */
export class IMService {
  constructor(private readonly parts: LoginParts) {}

  async init(): Promise<void> {
    log.info('IMSDK init');
    // What was on its way when the program ended is nobody's any more.
    await this.parts.database.failAllSending();
    await this.connect();
  }

  /** Logs in at the start, and when the person asks for another try. */
  async connect(): Promise<void> {
    this.parts.store.changeIMLoginStatus(true);
    await this.setAccountInfo();
    this.login();
  }

  async setAccountInfo(accessToken = this.parts.accessToken()): Promise<void> {
    const info = await imAccountInfo(this.parts.userId, accessToken);
    if (!this.parts.over.aborted) this.parts.sdk.setAccountInfo(info);
  }

  login(): void {
    log.info('IMSDK Login');
    this.parts.store.changeIMLoginStatus(true);
    this.parts.sdk.login(getImUrl());
  }

  async connected(): Promise<void> {
    const { sdk, store, lastVersion } = this.parts;
    log.info('im login success');
    sdk.imIsLogined = true;
    store.updateImConnection(0);
    store.loginEnded(true);
    store.changeIMLoginStatus(false);
    this.#report(1);
    sdk.getConversationList(await lastVersion());
  }

  failed({ code, peerSubDeviceCategory }: ConnectionFailure): void {
    const { over, sdk, signedInElsewhere, store } = this.parts;
    sdk.imIsLogined = false;
    if (over.aborted || code === CONNECTION_CODE.LOGGED_OUT) {
      log.info('IM logout success');
      return;
    }
    setTimeout(() => !over.aborted && store.changeIMLoginStatus(false), PAUSE);
    if (code === CONNECTION_CODE.SIGNED_IN_ELSEWHERE) {
      log.info('IM offline by multi login');
      signedInElsewhere(peerSubDeviceCategory);
      return;
    }
    store.loginEnded(false);
    if (code === CONNECTION_CODE.TOKEN_EXPIRED) this.#renewToken();
    else this.#tryAgain(code);
  }

  #renewToken(): void {
    log.info('at expired');
    this.parts.refreshToken().catch((error: unknown) => log.error('There is no new access token:', error));
  }

  #tryAgain(code: number): void {
    const { networkBroken, store } = this.parts;
    log.info('im login failed, code', code);
    this.#report(2);
    if (store.imConnection >= RETRIES) {
      networkBroken();
      return;
    }
    store.updateImConnection(store.imConnection + 1);
    log.warn('im login fail times', store.imConnection);
    this.login();
  }

  #report(result: 1 | 2): void {
    usageEvents.reportLogInIM({ delay: Date.now() - this.parts.sdk.loginIMStartTime, result });
  }
}

function getImUrl(): ImRoutes {
  const { imUrl, keyIndexUrl } = stateStore().getItem('my.rzp') ?? {};
  return { ...imUrl, keyIndex: keyIndexUrl?.ROOT };
}
