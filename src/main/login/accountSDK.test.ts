/*
 * Tests `AccountSDK` against a scripted module. The order of the module's calls is compared as
 * well as the result, because restarts and second attempts show only there.
 */
import { beforeAll, describe, expect, it } from 'vitest';
import { fixSysConfig, type SysConfig } from '@/common/sysConfig';
import type { AccountModule, AccountNotice } from '@/platform/account/main/accountModule';
import { AccountSDK } from './accountSDK';

// `signIn` reads both values from the system configuration, so they are set before any test. Two
// scopes are needed to show that they are joined with a space, as `a b`.
beforeAll(() => fixSysConfig({ appId: '1', loginScope: ['a', 'b'] } as unknown as SysConfig));

/** A module that gives the listed answers in turn, 0 when a list is used up, and writes down what was called. */
function moduleWith(answers: Partial<Record<keyof AccountModule, (number | string)[]>>) {
  const calls: unknown[][] = [];
  let notify: AccountNotice = () => {};
  const module = new Proxy({} as AccountModule, {
    get:
      (_target, name: keyof AccountModule) =>
      (...args: unknown[]) => {
        // Functions are left out of the record, so that calls can be compared as plain values.
        calls.push([name, ...args.filter((arg) => typeof arg !== 'function')]);
        // Keeps the callback, so that a test can play the module and send a notice itself.
        if (name === 'RegisterNotifyFunction_js') notify = args[0] as AccountNotice;
        return answers[name]?.shift() ?? 0;
      },
  });
  return { module, names: () => calls.map(([name]) => String(name).replace('_js', '')), calls, notify: () => notify };
}

describe('AccountSDK', () => {
  // In the second case 9 makes the wrapper call `Uninit` and `Init`, which both answer 0 by
  // default, and the next `SignIn` takes the 0 from the list. Code 7 brings a second attempt
  // without a restart, and its answer is final. `'12'` shows that codes may come as text.
  it.each([
    ['goes on at once', [0], 'OAUTH_OK', ['SignIn']],
    ['brings the module back and tries again', [9, 0], 'OAUTH_OK', ['SignIn', 'Uninit', 'Init', 'SignIn']],
    ['tries once more without a network', [7, 7], 'OAUTH_NET_ERROR', ['SignIn', 'SignIn']],
    ['takes any other answer as it is', ['12'], 'OAUTH_SERVICE_IS_NOT_INSTALL', ['SignIn']],
    ['has no name for an unknown code', [77], undefined, ['SignIn']],
  ])('signing in %s', (_title, answers, result, expectedCalls) => {
    const { module, names, calls } = moduleWith({ SignIn_js: answers });
    expect(new AccountSDK(module).signIn()).toBe(result);
    expect(names()).toEqual(expectedCalls);
    expect(calls[0]).toEqual(['SignIn_js', '1', 'a b', '']);
  });

  it('listens only to a module that is there', () => {
    // Code 12 from `Init` must prevent the registration and remain as the status until `uninit`
    // empties it.
    const missing = moduleWith({ Init_js: [12] });
    const sdk = new AccountSDK(missing.module);
    expect(sdk.initService()).toBe('OAUTH_SERVICE_IS_NOT_INSTALL');
    expect(missing.names()).toEqual(['Init']);
    expect(sdk.getServiceStatus()).toBe('OAUTH_SERVICE_IS_NOT_INSTALL');
    sdk.uninit();
    expect(sdk.getServiceStatus()).toBe('');
  });

  it("passes the module's notices on", () => {
    const present = moduleWith({ Init_js: ['0'] });
    const sdk = new AccountSDK(present.module);
    const notices: unknown[] = [];
    sdk.onLogin.on('event', (...notice: unknown[]) => notices.push(notice));
    expect(sdk.initService()).toBe('OAUTH_OK');
    // The first call fetches the kept callback, the second calls it as the module would.
    present.notify()(1, 'code');
    expect(notices).toEqual([[1, 'code']]);
  });
});
