/*
 * Stands between the application and the account module. Answers become names through `nameOf`;
 * `named` also logs them, and `handled` restarts the module when it can't provide its service.
 * Sign-in notices take another way: the module's callback puts them on the event bus, where
 * `onLogin` is attached to the same event. `initService` has to come first, as it starts the
 * module and registers that callback.
 */
import { OAUTH_RESULTS, type AccountSDKService, type OAuthResult } from '@/common/login/services';
import { sysConfig } from '@/common/sysConfig';
import { attach, eventBus, scopedLogger } from '@/framework/main';
import type { AccountModule } from '@/platform/account/main/accountModule';

declare module '@/framework/common/events' {
  interface BusEvents {
    QXAccountSDKLogin: [code: number | string, authCode?: string];
  }
}

const log = scopedLogger('accountSDK');

/** Gives the account client module's numbers their names and brings it back when it can't provide its service. */
export class AccountSDK implements AccountSDKService {
  readonly onLogin = attach(eventBus, 'QXAccountSDKLogin');
  /**
   * The outcome of the latest `init`, which may be a failure; empty before the first one and after
   * `uninit`.
   */
  private status: OAuthResult | '' = '';

  constructor(private readonly module: AccountModule) {}

  getServiceStatus(): OAuthResult | '' {
    return this.status;
  }

  init(): OAuthResult {
    return (this.status = this.named('Init', this.module.Init_js()));
  }

  uninit(): OAuthResult {
    const result = this.named('Uninit', this.module.Uninit_js());
    this.status = '';
    return result;
  }

  initService(): OAuthResult {
    const result = this.init();
    // The callback is registered only with a module that has started; otherwise the reason from
    // `init` is the result.
    return result === 'OAUTH_OK' ? this.registerNotifyFunction() : result;
  }

  registerNotifyFunction(): OAuthResult {
    const code = this.module.RegisterNotifyFunction_js((...notice) => eventBus.emit('QXAccountSDKLogin', ...notice));
    return this.handled('RegisterNotifyFunction', code);
  }

  signIn(): OAuthResult {
    // After `OAUTH_CANNOT_PROVIDE_SERVICE`, `handled` has already restarted the module, so the
    // second attempt meets a fresh one. A network error is tried again without a restart.
    const result = this.handled('SignIn', this.askForSignIn());
    if (result !== 'OAUTH_CANNOT_PROVIDE_SERVICE' && result !== 'OAUTH_NET_ERROR') return result;
    log.info('SignIn is tried once more');
    // Goes past `handled`, so a second failure causes no further restart: there are two attempts
    // at most.
    return nameOf(this.askForSignIn());
  }

  hasAccountChanged(userId: string): OAuthResult {
    return this.handled('HasAccountChanged', this.module.HasAccountChanged_js(userId));
  }

  openAccountCenter(): OAuthResult {
    return this.handled('OpenAccountCenter', this.module.OpenAccountCenter_js());
  }

  private askForSignIn(): number | string {
    return this.module.SignIn_js(sysConfig.appId, sysConfig.loginScope.join(' '), '');
  }

  private handled(action: string, code: number | string): OAuthResult {
    const result = this.named(action, code);
    // The action isn't repeated here, and the caller still gets its failure, not the outcome of
    // the restart. `init` doesn't come back to this method, so a module that stays broken can't
    // cause a loop.
    if (result === 'OAUTH_CANNOT_PROVIDE_SERVICE') {
      this.uninit();
      this.init();
    }
    return result;
  }

  private named(action: string, code: number | string): OAuthResult {
    const result = nameOf(code);
    log.info(action, code, result);
    return result;
  }
}

function nameOf(code: number | string): OAuthResult {
  // Takes `0` and `'0'` alike. A code without a name, such as 77, gives undefined, which the
  // return type doesn't show.
  return OAUTH_RESULTS[parseInt(String(code), 10) as keyof typeof OAUTH_RESULTS];
}
