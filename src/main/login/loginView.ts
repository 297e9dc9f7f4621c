import type { BrowserLoginResult, LoginParams } from '@/common/login/browserLogin';
import { applyLogger, scopedLogger } from '@/framework/main';
import type { Frame, FrameOptions } from '@/platform/runtime/main';

const log = scopedLogger('login-handler');

/** The window's bar stays free. */
const BAR_HEIGHT = 32;
/** The provider's first page only leads on: what has not come further when loading ends has failed. */
const LEAST_LOADS = 2;
/** The first page may lead on only after its own loading has ended: on a busy machine the browser tells both at once. */
const TIME_TO_LEAD_ON = 5_000;
/** A server that takes the connection and never answers; the browser alone would wait for minutes. */
const LONGEST_LOAD = 30_000;
/** The provider's page shows these parts only to browsers that it knows. */
const SHOW_PARTS = `.container, .customer-footer, .gray-customer-header { display: block !important; opacity: 1 !important; }`;

export interface LoginViewParts {
  openFrame(options: FrameOptions): Promise<Frame>;
  getLoginParams(redirectUri: string): Promise<LoginParams>;
  /** Forgets whoever signed in on the page before. */
  clearStorageData(): Promise<void>;
  /** The page could not be loaded. */
  onOffline(failure: { statusCode: string }): void;
  /** Signing in has failed, on the page or before it. */
  onFailed(failure: { statusCode: unknown }): void;
  onResult(result: BrowserLoginResult): void;
  /** The page wants to show another one beside it. */
  openWindow(address: string): void;
}

/** Shows the account provider's sign-in page in the main window; at most one at a time. */
export class LoginView {
  private frame?: Frame;
  private loads = 0;
  /** Counts the requests: of several the last one counts. */
  private request = 0;
  private timer?: ReturnType<typeof setTimeout>;

  constructor(private readonly parts: LoginViewParts) {}

  async open(address: string, redirectUri: string): Promise<void> {
    this.remove();
    const request = this.request;
    let params: LoginParams;
    try {
      [params] = await Promise.all([this.parts.getLoginParams(redirectUri), this.parts.clearStorageData()]);
    } catch (error) {
      log.error('The sign-in page can not be told about this client:', error);
      const reason = error instanceof Error && error.message === 'OV_EPROXYAUTHFAILED' ? error.message : 'SignFailed';
      if (request === this.request) this.parts.onFailed({ statusCode: reason });
      return;
    }
    if (request !== this.request) return;
    if (!Object.values(params).every(Boolean)) {
      log.error('sign invalid');
      this.parts.onFailed({ statusCode: 'SignInvalid' });
      return;
    }

    const giveUpAfter = (time: number, reason: string) => {
      clearTimeout(this.timer);
      if (this.loads < LEAST_LOADS) this.timer = setTimeout(() => this.fail(reason), time);
    };
    giveUpAfter(LONGEST_LOAD, 'it takes too long');
    let frame: Frame;
    try {
      frame = await this.parts.openFrame({
        address,
        title: 'QUANDOR ID',
        top: BAR_HEIGHT,
        bridge: {
          name: '__orvane_pc_login',
          answers: { getLoginParams: params },
          calls: ['setLoginResult'],
          origins: [new URL(address).origin, new URL(decodeURIComponent(redirectUri)).origin],
        },
      });
    } catch (error) {
      if (request === this.request) this.fail(error);
      return;
    }
    if (request !== this.request) return frame.remove();
    this.frame = frame;
    applyLogger({ logger: log, page: frame, label: 'loginView renderer log:' });
    frame.on('loadFailed', ({ code, text }) => this.fail(`${code} ${text}`));
    frame.on('started', () => giveUpAfter(LONGEST_LOAD, 'it takes too long'));
    frame.on('loaded', () => {
      this.loads++;
      frame.show();
      frame.insertStyle(SHOW_PARTS).catch((error: unknown) => log.error('loginView insertCSS error', error));
      giveUpAfter(LONGEST_LOAD, 'it takes too long');
    });
    frame.on('stopped', () => giveUpAfter(TIME_TO_LEAD_ON, `loading ended after ${this.loads} pages`));
    frame.on('newWindow', ({ address: wanted }) => this.parts.openWindow(wanted));
    frame.on('call', (_name, result) => this.take((result ?? {}) as BrowserLoginResult));
  }

  remove(): void {
    this.request++;
    this.loads = 0;
    clearTimeout(this.timer);
    this.frame?.remove();
    this.frame = undefined;
  }

  private fail(reason: unknown): void {
    log.error('The sign-in page could not be loaded:', reason);
    this.remove();
    this.parts.onOffline({ statusCode: 'LoadFailed' });
  }

  /** Only the page now shown can come here: a frame that was removed is no longer heard. */
  private take(result: BrowserLoginResult): void {
    if (typeof result.sessionId === 'string') {
      log.info('get session success');
      this.parts.onResult(result);
    } else {
      log.info('get session fail, statusCode:', result.statusCode);
      this.remove();
      this.parts.onFailed({ statusCode: result.statusCode });
    }
  }
}
