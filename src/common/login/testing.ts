import { Account, ACCOUNT, type AccountInfo, type AT } from '@/framework/common/account';
import { injector } from '@/framework/common/injector';
import { CONFIG_STORE, STATE_STORE, Storage, type ConfigValues, type StateValues } from '@/framework/common/stores';
import { fixSysConfig, sysConfig, type SysConfig } from '../sysConfig';
import { Endpoints } from './endpoints';
import { SignService } from './signService';

class MemoryStore<Values extends object> extends Storage<Values> {
  override setItem<K extends keyof Values & string>(keyPath: K, value: Values[K]): void {
    this.write(keyPath, value);
  }
}

class MemoryAccount extends Account {
  override setAccountInfo = (info: Partial<AccountInfo>) => this.setAttrs(info);
  override setAT = (at: AT) => this.setAttrs(at);
}

export type Reply = Record<string, unknown> | Error;
export type Request = Record<string, unknown> & { method: string; address: string };

export const USER = { userId: '7', nickName: 'Lena', userCountryCode: 'DE', countryCode: 'DE' };
export const OK = { rtnCode: 0 };
export const SESSION_INVALID = { rtnCode: 875036929 };
export const UNREACHABLE = new Error('no network');

/** What a server answers to which everything is fine. */
const GOOD_SERVER: Record<string, Reply> = {
  'client.front2': { ...OK, sign: 'sign' },
  'client.login': { ...OK, sessionId: 'session', accessToken: 'token', loginState: 0 },
  'client.getToken': { ...OK, sessionId: 'session', accessToken: 'token' },
  'client.userinfo': { ...OK, userInfo: USER },
  'client.queryAgreementV2': { ...OK, signInfo: [{ agrType: 280, branchId: 2, country: 'DE', language: 'en_US' }] },
  'client.signAgreementV2': OK,
  'client.getSettings': { settings: { biSwitch: '1' } },
  'client.logout': OK,
  'client.updateUserInfo': OK,
};

/**
 * This process's stores and account, empty, and the client API before a server that answers as told. A list of replies
 * is used up in turn; its last one stays.
 */
export function clientApiWorld(server: Record<string, Reply | Reply[]> = {}) {
  if (!sysConfig.oauthLoginUrl) {
    fixSysConfig({
      oauthLoginUrl: 'https://account.example/?redirect_uri=',
      oauthLoginParam: 'pclogin',
      oauthClientId: '1',
    } as SysConfig);
  }
  const config = new MemoryStore<ConfigValues>('config');
  const state = new MemoryStore<StateValues>('state');
  const account = new MemoryAccount();
  const overwrite = { overwrite: true };
  injector.register(CONFIG_STORE, config, overwrite);
  injector.register(STATE_STORE, state, overwrite);
  injector.register(ACCOUNT, account, overwrite);
  config.setItem('my.locale', 'en_US');
  config.setItem('my.userCountryCode', 'US');
  state.setItem('my.rzp.loginUrl', 'https://default');

  const requests: Request[] = [];
  const replies = { ...GOOD_SERVER, ...server };
  const endpoints = new Endpoints(async (address, fields) => {
    const request = { ...fields, address } as Request;
    requests.push(request);
    const given = replies[request.method]!;
    const reply = Array.isArray(given) ? (given.length > 1 ? given.shift() : given[0]) : given;
    if (reply instanceof Error) throw reply;
    return reply;
  });
  return { config, state, account, endpoints, signService: new SignService(endpoints), requests, replies };
}
