import { sysConfig } from '../sysConfig';
import type { UserInfo } from '@/framework/common/account';
import { createHttpClient } from '@/framework/common/clientApi';
import { HTTP_ERROR } from '@/framework/common/http';
import { scopedLogger } from '@/framework/common/logger';
import { runFacts } from '@/framework/common/runFacts';
import { stateStore } from '@/framework/common/stores';
import { CLIENT_API_PATH } from './routeUrls';

/** The result code of a session that the server no longer accepts, and the failure that stands for it. */
export const SessionIdInvalidCode = 875036929;
export const SessionIdInvalidMsg = 'OV_SessionId_Invalid';

/**
 * A failed operation. The message is a catalogue key, or a fixed text without an entry; the reason tells whether the
 * server has refused (it answered with a result code) or could not be understood or reached.
 */
export class ClientApiError extends Error {
  constructor(
    message: string,
    readonly reason: 'refused' | 'unreachable',
  ) {
    super(message);
  }
}

export type ClientApiReply = { rtnCode?: unknown; rtnDesc?: unknown } & Record<string, unknown>;

/** Posts one method's fields to the address and gives the reply's body; the common fields are added on the way. */
export type PostToClientApi = (address: string, fields: Record<string, unknown>) => Promise<unknown>;

const postToClientApi: PostToClientApi = async (address, fields) =>
  (await createHttpClient({ baseURL: address, timeout: 15_000 }).post('', fields)).data;

export interface Tokens {
  accessToken: string;
  sessionId: string;
}

/** An agreement as a signature names it. */
export interface AgreementSignItem {
  agrType: number;
  branchId: number;
  country: string;
  isAgree: true;
  language: string;
}

export interface AgreementRecord extends Omit<AgreementSignItem, 'isAgree'> {
  /** The document has changed since it was signed. */
  needSign?: boolean;
}

export interface LoginReply extends Tokens {
  loginState?: unknown;
  userInfo?: { userCountryCode?: string };
  blocklist?: { id: string; state: number }[];
  tabInfo?: unknown[];
  sid: number;
}

export const USER_AGREEMENT = 280;
export const PRIVACY_STATEMENT = 10120;
export const AGREEMENT_BRANCH = 2;

const log = scopedLogger('endpoints');

/** The sign-in, session, agreement and settings methods of the client API: one request each, never repeated here. */
export class Endpoints {
  /** Fixed by the first request; `updateLoginRequestUrl` moves it. */
  private address?: string;

  constructor(private readonly post = postToClientApi) {}

  /** From now on the site of the account is asked. */
  updateLoginRequestUrl(): void {
    this.address = stateStore().getItem('my.rzp.userInfoUrl');
  }

  async requestUserInfo(accessToken: string): Promise<UserInfo> {
    const reply = await this.send('client.userinfo', { code: '', net: 1, accessToken }, 'OV_Login_FailedGetData');
    return reply.userInfo as UserInfo;
  }

  async queryAgreement({ sessionId, accessToken, countryCode }: Tokens & { countryCode?: string }) {
    const agrInfo = [USER_AGREEMENT, PRIVACY_STATEMENT].map((agrType) => ({
      agrType,
      branchId: AGREEMENT_BRANCH,
      country: countryCode,
    }));
    const reply = await this.send(
      'client.queryAgreementV2',
      { authorization: tokenFirst({ sessionId, accessToken }), request: encodeURI(JSON.stringify({ agrInfo })) },
      'OV_Login_FailedPrivacyAgreement',
      { before: { serviceType: '35' } },
    );
    return reply as ClientApiReply & { signInfo?: AgreementRecord[] };
  }

  signAgreement({ signInfo, ...tokens }: Tokens & { signInfo: AgreementSignItem[] }): Promise<ClientApiReply> {
    return this.send(
      'client.signAgreementV2',
      { authorization: tokenFirst(tokens), request: encodeURI(JSON.stringify({ signInfo })) },
      'OV_Login_FailedSignPrivacyAgreement',
      { before: { serviceType: '35' } },
    );
  }

  /** Fresh tokens for a session. Fails with `SessionIdInvalidMsg` when the server no longer knows it. */
  async getAT({ sign, ...tokens }: Tokens & { sign: string }): Promise<Tokens> {
    const { sessionId, accessToken } = await this.send(
      'client.getToken',
      { clientId: sysConfig.oauthClientId, sessionId: tokens.sessionId, authorization: tokenFirst(tokens), sign },
      'OV_Login_FailedGetData',
      { sessionInvalid: SessionIdInvalidMsg },
    );
    return { sessionId, accessToken } as Tokens;
  }

  /** With `redirect` 1 the code is the session that another site gave out. */
  async clientLogin(authCode: string, sign: string, redirect: 0 | 1): Promise<LoginReply> {
    const reply = await this.send(
      'client.login',
      { clientId: sysConfig.oauthClientId, authCode, sign, redirect },
      'OV_FailedObtainLoginInformation',
    );
    return { ...(reply as unknown as Omit<LoginReply, 'sid'>), sid: Date.now() };
  }

  async requestSign({ locale, accountZone }: { locale: string; accountZone: string }): Promise<string> {
    const { sign } = await this.send(
      'client.front2',
      {
        gmsSupport: 0,
        vexoApiLevel: 0,
        resolution: '345243',
        ...Object.fromEntries(UNKNOWN_TO_A_DESKTOP.map((field) => [field, 'string'])),
      },
      'GetLoginSignError',
      {
        before: {
          locale,
          accountZone,
          timeZone: Intl.DateTimeFormat().resolvedOptions().timeZone || 'Asia/Shanghai',
          version: runFacts.appVersion,
          versionCode: '10000000',
        },
      },
    );
    return sign as string;
  }

  /** A session that the server no longer knows is as good as ended. */
  async clientLogout(accessToken: string, sessionId: string): Promise<true> {
    await this.send(
      'client.logout',
      { net: 1, code: '0000', authorization: accessTokenFirst({ accessToken, sessionId }), sessionId },
      'OV_Login_LogOutError',
      { accepts: ({ rtnCode }) => rtnCode === 0 || rtnCode === SessionIdInvalidCode },
    );
    return true;
  }

  /** Asks the site of the account. Gives the reply's result code: 0, or why the server keeps the old name. */
  async updateNickname({ nickName, ...tokens }: Tokens & { nickName: string }): Promise<unknown> {
    const { rtnCode } = await this.send(
      'client.updateUserInfo',
      { nickName, authorization: tokenFirst(tokens) },
      'The nickname could not be changed',
      { address: stateStore().getItem('my.rzp.userInfoUrl'), accepts: ({ rtnCode: code }) => typeof code === 'number' },
    );
    return rtnCode;
  }

  async getUserSettings(tokens: Tokens): Promise<{ biSwitch?: unknown }> {
    const reply = await this.send(
      'client.getSettings',
      { authorization: accessTokenFirst(tokens) },
      'getUserSetting failed',
      { accepts: hasSettings },
    );
    return reply.settings as { biSwitch?: unknown };
  }

  async setUserSettings({ status, ...tokens }: Tokens & { status: unknown }): Promise<unknown> {
    const reply = await this.send(
      'client.setSettings',
      { authorization: accessTokenFirst(tokens), biSwitch: status },
      'setUserSetting failed',
      { accepts: hasSettings },
    );
    return (reply.settings as { biSwitch?: unknown }).biSwitch;
  }

  private async send(
    method: string,
    fields: Record<string, unknown>,
    failure: string,
    { address, before = {}, accepts = succeeded, sessionInvalid = failure }: SendOptions = {},
  ): Promise<ClientApiReply> {
    log.info(`${method} started`);
    let reply: unknown;
    try {
      reply = await this.post(address ?? this.currentAddress(), { ...before, method, ...fields });
    } catch (error) {
      log.error(`${method} request failed:`, error);
      const proxyRefused = (error as { code?: unknown }).code === HTTP_ERROR.PROXY_AUTH;
      throw new ClientApiError(proxyRefused ? 'OV_EPROXYAUTHFAILED' : failure, 'unreachable');
    }
    if (!isReply(reply)) {
      log.error(`${method} was answered with nothing that can be read`);
      throw new ClientApiError(failure, 'unreachable');
    }
    const { rtnCode, rtnDesc } = reply;
    if (accepts(reply)) {
      log.info(`${method} rtnCode:`, rtnCode, ',rtnDesc:', rtnDesc);
      return reply;
    }
    log.error(`${method} rtnCode:`, rtnCode, ',rtnDesc:', rtnDesc);
    throw new ClientApiError(
      rtnCode === SessionIdInvalidCode ? sessionInvalid : failure,
      typeof rtnCode === 'number' ? 'refused' : 'unreachable',
    );
  }

  private currentAddress(): string {
    if (!this.address) {
      const base = stateStore().getItem('my.rzp.loginUrl');
      if (!base) throw new Error('No address is known for the client API');
      this.address = base + CLIENT_API_PATH;
    }
    return this.address;
  }
}

interface SendOptions {
  /** Where the method is asked for, if not where all others are. */
  address?: string;
  /** Fields that stand ahead of `method`. */
  before?: Record<string, unknown>;
  accepts?: (reply: ClientApiReply) => boolean;
  /** Failure for a session that the server no longer knows, where the caller must tell it apart. */
  sessionInvalid?: string;
}

const UNKNOWN_TO_A_DESKTOP = [
  'firmwareVersion',
  'buildNumber',
  'phoneType',
  'mcc',
  'mnc',
  'packageName',
  'vexoVer',
  'sorelui',
];

const isReply = (reply: unknown): reply is ClientApiReply => typeof reply === 'object' && reply !== null;
const succeeded = ({ rtnCode }: ClientApiReply) => rtnCode === 0;
/** Whatever the result code says. */
const hasSettings = ({ settings }: ClientApiReply) => typeof settings === 'object' && settings !== null;

// Which of the two comes first differs from method to method.
export const tokenFirst = ({ sessionId, accessToken }: Tokens) => JSON.stringify({ serviceToken: sessionId, accessToken });
export const accessTokenFirst = ({ sessionId, accessToken }: Tokens) =>
  JSON.stringify({ accessToken, serviceToken: sessionId });
