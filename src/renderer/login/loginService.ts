import { HomeCountryUtils } from '@/common/homeCountry';
import type { BrowserLoginResult, SimpleLogin } from '@/common/login/browserLogin';
import type { Endpoints } from '@/common/login/endpoints';
import type { AccountSDKService, OAuthResult } from '@/common/login/services';
import { MAIN_EVENTS } from '@/common/messages';
import { sysConfig } from '@/common/sysConfig';
import { ACCOUNT, LOGIN_STATE, type AT } from '@/framework/common/account';
import { serviceKey, type Remote } from '@/framework/common/service';
import { injector, scopedLogger, stateStore } from '@/framework/renderer';
import { useAppStore } from '../store/app';
import { useRootStore } from '../store/root';
import { afterLogin, type SignedInParts } from './afterLogin';
import type { AgreementCheck, AgreementCheckRecord } from './agreements';
import { initRZP, setRouteUrls } from './countryServers';
import type { LoginHelper } from './loginHelper';
import { mayPass, SERVERS_AWAY, serversReturn } from './serversReturn';
import { reportLoginData, reportLoginInfo } from './usageEvents';

const log = scopedLogger('loginService');

/** Failures of a sign-in by the login state that the server gives the account. */
const REFUSED_STATES = new Map<unknown, string>([
  [LOGIN_STATE.ADDRESS_NOT_SUPPORT, 'OV_Login_AddressNotSupport'],
  [LOGIN_STATE.ADDRESS_INCONSISTENT, 'OV_Login_AddressInconsistent'],
  [LOGIN_STATE.USER_BANNED, 'OV_Login_UserBanned'],
]);
const CROSS_SITE = 'OV_Cross_Site_login';

export interface LoginParts extends SignedInParts {
  endpoints: SignedInParts['endpoints'] & Pick<Endpoints, 'updateLoginRequestUrl'>;
  helper: LoginHelper;
  agreements: Pick<AgreementCheck, 'checkAgreement'>;
  accountSDK: Remote<AccountSDKService>;
  /** Shows a route of this window. */
  open(path: string): Promise<unknown>;
  logout(path: string): Promise<void>;
  /** Ends when the person has read why, or when the signal tells that it no longer matters. */
  alertLoginFailed(key: string, outdated: AbortSignal): Promise<void>;
  showLoadingMask(): () => void;
  /** Lets the features load while the person signs in. */
  prepareFeatures(): void;
}

/** Carries the main window from "Log in" to the signed-in state that all windows share. */
export class LoginService {
  /** The session that the account's own site is to take over. */
  #tempSessionId: string | null = null;
  #isCrossSiteLogin = false;
  #running = 0;
  /** Of several sign-ins the last one counts; what an ended one still brings is dropped. */
  #current = new AbortController();

  constructor(private readonly parts: LoginParts) {}

  /** A sign-in with a code, or a sign-out, is under way; notices of the account client module have to wait. */
  get loading(): boolean {
    return this.#running > 0;
  }

  private async guarded(work: () => Promise<void>): Promise<void> {
    this.#running++;
    try {
      await work();
    } finally {
      this.#running--;
    }
  }

  /** Ends as soon as the window shows that it is busy; the sign-in goes on behind it. */
  async goQuandorLoginCS(): Promise<void> {
    await this.parts.open('/loading');
    void this.startSignIn();
  }

  /** Goes on with the stored session: when the window starts, and again from the offline page. */
  async resumeSession(): Promise<void> {
    await this.parts.open('/loading');
    void this.autoLogin().then((result) => result === null && this.parts.open('/login'));
  }

  /** The offline page's way on: the stored session where there is one, else a new sign-in. */
  retry(): Promise<void> {
    return this.hasLocalAccountSession() ? this.resumeSession() : this.goQuandorLoginCS();
  }

  /**
   * After a failure: when the servers don't answer, the next try begins by itself as soon as they do. The signal tells of
   * this try, or of any other.
   */
  retryWithServers(failure: unknown): AbortSignal {
    const signal = this.begin();
    void serversReturn(this.parts.signService, signal, failure === SERVERS_AWAY).then((haveReturned) => {
      if (haveReturned) void this.retry();
    });
    return signal;
  }

  /** The person doesn't agree to the terms: nothing stays of the sign-in. */
  refuseTerms(): void {
    const account = injector.get(ACCOUNT)!;
    const { accessToken, sessionId } = account.getAT();
    if (accessToken && sessionId) account.setAccountInfo({ sessionId: '', accessToken: '', sid: 0 });
    this.clean();
    if (!stateStore().getItem('my.StoreUserAgrSignInfo')) return;
    stateStore().setItem('my.StoreUserAgrSignInfo', false);
    this.dropStoredSession();
  }

  hasLocalAccountSession(): boolean {
    return Boolean(stateStore().getItem('account.orvane-account-session'));
  }

  /** Ends whatever runs: a sign-in on its way and the renewal of the token. */
  clean(): void {
    this.#current.abort();
    this.#tempSessionId = null;
    this.#isCrossSiteLogin = false;
  }

  private begin(): AbortSignal {
    this.#current.abort();
    this.#current = new AbortController();
    return this.#current.signal;
  }

  private async startSignIn(): Promise<void> {
    const signal = this.begin();
    try {
      const parked = stateStore().getItem('my.StoreUserAgrSignInfo');
      if (parked) {
        stateStore().setItem('my.StoreUserAgrSignInfo', false);
        return await this.finish({ ...parked, agreeSign: true }, signal);
      }
      this.parts.prepareFeatures();
      const defaultBase = initRZP(this.parts);
      if (!(await this.useAccountSDK())) return this.openBrowserLogin(defaultBase);

      const result = await this.openPivraCoreLogin();
      log.info('openSignInModalResult result:', result);
      // The module has signed in already, and its notice has come first.
      if (signal.aborted) return;
      if (result === 'OAUTH_OK' || result === 'OAUTH_IS_NOT_LOGIN') {
        await this.parts.open('/guide');
      } else {
        await this.parts.accountSDK.uninit();
        useAppStore().updateLoginSDKStatus(false);
        this.openBrowserLogin(defaultBase);
      }
    } catch (error) {
      if (!signal.aborted) this.loginErrorHandler(error);
    }
  }

  /** The sign-in by the account client module, where there is one; else its page is shown. */
  private async useAccountSDK(): Promise<boolean> {
    if (await this.checkPivraCore()) {
      this.registerPivraCoreCallback();
      useAppStore().updateLoginSDKStatus(true);
      return true;
    }
    await this.parts.accountSDK.uninit();
    return false;
  }

  async checkPivraCore(): Promise<boolean> {
    const [status] = await this.parts.accountSDK.getServiceStatus();
    if (status === 'OAUTH_OK') return true;
    log.info('init accountSDK');
    return (await this.parts.accountSDK.initService())[0] === 'OAUTH_OK';
  }

  registerPivraCoreCallback(): void {
    this.parts.accountSDK.onLogin(this.pivracoreCallback);
  }

  async openPivraCoreLogin(): Promise<OAuthResult> {
    return (await this.parts.accountSDK.signIn())[0];
  }

  /** A notice of the account client module; one and the same function, so that it is registered only once. */
  readonly pivracoreCallback = async (code: number | string, authCode?: string): Promise<void> => {
    log.info('Notice of the account client module:', code);
    switch (parseInt(String(code), 10)) {
      case 0: {
        if (this.loading) return log.info('Already logout');
        const closeMask = this.parts.showLoadingMask();
        await this.guarded(() => this.parts.logout('/login').finally(closeMask));
        break;
      }
      case 1:
        if (this.loading) return log.info('Already login');
        if (!authCode) {
          log.info('Auth code is empty');
          await this.parts.accountSDK.signIn();
          return;
        }
        await this.guarded(async () => {
          await this.parts.open('/loading');
          await this.login(authCode);
        });
        break;
      case 2:
        await this.parts.open('/login');
        break;
      default:
        await this.parts.open('/loginUnload');
    }
  };

  private openBrowserLogin(defaultBase?: string): void {
    const base = stateStore().getItem('my.rzp.loginUrl') || defaultBase;
    const redirect = encodeURIComponent(`${base}/${sysConfig.oauthLoginParam}`);
    const address = `${sysConfig.oauthLoginUrl}${redirect}&lang=${HomeCountryUtils.getHomeLanguage()}`;
    this.parts.page.send(MAIN_EVENTS.SHOW_LOGIN_VIEW, address, redirect);
  }

  /** Signs in with a code of the account client module or, without one, with the session held for another site. */
  login(authCode: string | null = null): Promise<void> {
    return this.guarded(() => this.exchange(authCode));
  }

  private async exchange(authCode: string | null): Promise<void> {
    const { endpoints, helper, signService } = this.parts;
    const start = Date.now();
    const signal = this.begin();
    try {
      const sign = await signService.getSign();
      signal.throwIfAborted();
      const heldSession = this.#tempSessionId;
      if (authCode === null && heldSession === null) {
        log.error('login param invalid, no tmpsessionId or authCode');
        throw new Error('Abnormal Call');
      }
      this.#tempSessionId = null;
      const result = await (authCode === null ? helper.doLogin(heldSession!, sign, 1) : helper.doLogin(authCode, sign));
      signal.throwIfAborted();
      const { loginState, userCountryCode, ...tokens } = result;
      const refusal = this.processLoginState(loginState, userCountryCode, tokens.sessionId);
      if (refusal) throw refusal;
      const userInfo = await endpoints.requestUserInfo(tokens.accessToken);
      await this.finish({ ...tokens, userInfo, crossSiteLogin: this.#isCrossSiteLogin }, signal, start);
    } catch (error) {
      if (signal.aborted) return;
      reportLoginData(start, 2);
      this.loginErrorHandler(error);
    }
  }

  /** Takes up what the sign-in page found out. */
  async browserLogin(result: SimpleLogin & { tempSessionId: string }): Promise<void> {
    const { tempSessionId, loginState, userCountryCode, blocklist, tabInfo } = result;
    const start = Date.now();
    const signal = this.begin();
    try {
      const refusal = this.processLoginState(loginState, userCountryCode, tempSessionId);
      if (refusal) throw refusal;
      const { accessToken, sessionId, sid } = await this.parts.helper.getLoginAT(tempSessionId);
      const userInfo = await this.parts.endpoints.requestUserInfo(accessToken);
      await this.finish({ userInfo, accessToken, sessionId, sid, blocklist, tabInfo }, signal, start);
    } catch (error) {
      if (signal.aborted) return;
      reportLoginData(start, 2);
      this.loginErrorHandler(error);
    }
  }

  /**
   * Signs in from the stored session. Null when it didn't: there is none, or it is no longer good and was dropped.
   * While the server can't be reached the session stays, for another try.
   */
  async autoLogin(): Promise<null | void> {
    const { accountSDK, cipher, endpoints, helper, prepareFeatures } = this.parts;
    prepareFeatures();
    const session = stateStore().getItem('account.orvane-account-session');
    if (!session) {
      log.info('Orvane auto login failed: No session');
      return null;
    }
    const signal = this.begin();
    const storedText = (field: 'userId' | 'sessionId') =>
      cipher.tranDecrypt(session[field], 'state', `account.orvane-account-session.${field}`);
    let tokens: AT | undefined;
    try {
      initRZP(this.parts);
      if (await this.useAccountSDK()) {
        const [sameAccount] = await accountSDK.hasAccountChanged(await storedText('userId'));
        if (sameAccount !== 'OAUTH_OK') return null;
      }
      tokens = await helper.getLoginAT(await storedText('sessionId'));
      const { accessToken, sessionId, sid } = tokens;
      const userInfo = await endpoints.requestUserInfo(accessToken);
      const blocklist = stateStore().getItem('account.blocklist');
      await this.finish({ userInfo, accessToken, sessionId, sid, blocklist }, signal);
    } catch (error) {
      if (signal.aborted) return;
      log.error('autoLogin process failed:', error);
      const isNoLongerGood = !mayPass(error);
      if (isNoLongerGood) this.dropStoredSession();
      if (isNoLongerGood && !tokens) return null;
      this.loginErrorHandler(error);
    }
  }

  private dropStoredSession(): void {
    stateStore().setItem('account.orvane-account-session', '', true);
  }

  /** The end of every way in: the terms, then the signed-in state. With a start time the sign-in is reported. */
  private async finish(record: AgreementCheckRecord, signal: AbortSignal, start?: number): Promise<void> {
    signal.throwIfAborted();
    if (await this.parts.agreements.checkAgreement(record, signal)) return;
    await afterLogin(this.parts, record, signal);
    if (start === undefined) return;
    reportLoginData(start, 1);
    void reportLoginInfo();
  }

  /** Why the account can't sign in here, or null when it can. */
  processLoginState(loginState: unknown, userCountryCode: string | undefined, sessionId: string): Error | null {
    const refusal = REFUSED_STATES.get(loginState);
    if (refusal) return new Error(refusal);
    if (loginState === LOGIN_STATE.SITE_NOT_SUPPORT) {
      this.#tempSessionId = sessionId;
      setRouteUrls(this.parts, userCountryCode);
      this.parts.endpoints.updateLoginRequestUrl();
      return new Error(CROSS_SITE);
    }
    if (loginState === undefined || loginState === null || loginState === '') {
      return new Error('OV_FailedObtainLoginInformation');
    }
    const isKnown = Object.values<unknown>(LOGIN_STATE).includes(loginState);
    log.info(isKnown ? 'Request login state normal' : 'Cannot process login state');
    return null;
  }

  /** Tells the person, unless the account belongs to another site: there the sign-in is tried once more. */
  loginErrorHandler(error: unknown): void {
    log.error(error);
    const key = error instanceof Error ? error.message : '';
    if (key === CROSS_SITE && this.#tempSessionId && !this.#isCrossSiteLogin) {
      log.info('crossSite login');
      this.#isCrossSiteLogin = true;
      // Begins before the failed sign-in ends, so that the guard stays.
      void this.login();
      return;
    }
    this.clean();
    injector
      .get(ACCOUNT)!
      .setAccountInfo({ sessionId: '', accessToken: '', blocklist: [], tabInfo: [], userInfo: {} });
    useRootStore().updateUserInfo({});
    useAppStore().updateIsShowMenu(false);
    const outdated = this.retryWithServers(key);
    void this.parts.alertLoginFailed(key, outdated).then(() => outdated.aborted || this.parts.open('/loginUnload'));
  }
}

/** The sign-in service of the main window in its injector. */
export const LOGIN_SERVICE = serviceKey<LoginService>('loginService');

/** What the sign-in page's result is to the sign-in service. */
export function toBrowserLogin({ sessionId, simpleLogin }: BrowserLoginResult): SimpleLogin & { tempSessionId: string } {
  return { ...simpleLogin, tempSessionId: sessionId ?? '' };
}
