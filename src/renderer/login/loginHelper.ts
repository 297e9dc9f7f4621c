import type { Endpoints, Tokens } from '@/common/login/endpoints';
import type { SignService } from '@/common/login/signService';
import type { AT } from '@/framework/common/account';
import { scopedLogger } from '@/framework/renderer';

const log = scopedLogger('login.helper');

/** What a sign-in by code gives. */
export interface LoginResult extends AT {
  loginState?: unknown;
  userCountryCode?: string;
  blocklist: { id: string; state: number }[];
  tabInfo: unknown[];
}

/** The two exchanges for tokens, each with the current request signature. */
export class LoginHelper {
  constructor(
    private readonly endpoints: Pick<Endpoints, 'getAT' | 'clientLogin'>,
    private readonly signService: SignService,
  ) {}

  async getLoginAT(sessionId: string, accessToken = ''): Promise<AT & { sign: string }> {
    try {
      const sign = await this.signService.getSign();
      const tokens: Tokens = await this.endpoints.getAT({ sign, sessionId, accessToken });
      return { sign, ...tokens, sid: Date.now() };
    } catch (error) {
      log.error('getLoginAT failed:', error);
      throw error;
    }
  }

  async doLogin(authCode: string, sign: string, redirect: 0 | 1 = 0): Promise<LoginResult> {
    try {
      const reply = await this.endpoints.clientLogin(authCode, sign, redirect);
      const { sessionId, accessToken, loginState, sid, userInfo, blocklist = [], tabInfo = [] } = reply;
      return { sessionId, accessToken, loginState, sid, userCountryCode: userInfo?.userCountryCode, blocklist, tabInfo };
    } catch (error) {
      log.error('doLogin failed:', error);
      throw error;
    }
  }
}
