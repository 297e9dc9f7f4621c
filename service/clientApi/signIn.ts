import type { ServiceContext } from '../context';
import { siteOf, type Account } from '../record';
import { Refusal } from '../refusal';
import { wrongRequest, type Method } from './call';
import { LOGIN_STATE, RESULT } from './codes';
import { writeSign } from './sign';

/** What a sign-in answers about the account, on the sign-in page and through the client API alike. */
export function signInState({ record }: ServiceContext, account: Account, country: string, isNew = false) {
  record.accounts.settle(country);
  const { banned, site, country: userCountryCode } = record.accounts.get(account.id) ?? account;
  let loginState: number = isNew ? LOGIN_STATE.newUser : LOGIN_STATE.normal;
  if (site !== siteOf(country)) loginState = LOGIN_STATE.otherSite;
  if (banned) loginState = LOGIN_STATE.banned;
  return {
    loginState,
    userCountryCode,
    /** State 1: recording and replay of lessons are offered in the account's country. */
    blocklist: [{ id: 'onlineclass.recording', state: 1 }],
    tabInfo: [],
  };
}

export const signInMethods: Record<string, Method> = {
  'client.front2'(call) {
    const country = call.text('accountZone');
    const locale = call.text('locale');
    if (!/^[A-Z]{2}$/.test(country)) throw wrongRequest('accountZone is no country');
    if (!/^\S+$/.test(locale)) throw wrongRequest('locale is missing');
    return { sign: writeSign({ country, locale }) };
  },

  /** With `redirect` 1, `authCode` is the session that another site gave out. */
  'client.login'(call) {
    const { sessions, accounts } = call.context.record;
    const { country } = call.sign();
    const code = call.text('authCode');
    const redirected = call.text('redirect') === '1';
    const userId = redirected ? sessions.holder(code)?.userId : sessions.redeemCode(code);
    const account = userId && accounts.get(userId);
    if (!account) throw new Refusal(redirected ? RESULT.sessionInvalid : RESULT.codeInvalid, 'authCode invalid');
    const sessionId = redirected ? code : sessions.open(account.id);
    const { userCountryCode, ...state } = signInState(call.context, account, country);
    const signedIn = state.loginState === LOGIN_STATE.normal;
    return {
      sessionId,
      accessToken: signedIn ? sessions.issueToken(sessions.holder(sessionId)!) : '',
      userInfo: { userCountryCode },
      ...state,
    };
  },

  /** The session stays the same: several windows may renew their token at once. */
  'client.getToken'(call) {
    const { sessions, accounts } = call.context.record;
    call.sign();
    const sessionId = call.text('sessionId');
    const holder = sessions.holder(sessionId);
    if (!holder || accounts.get(holder.userId)?.banned) throw new Refusal(RESULT.sessionInvalid, 'session invalid');
    return { sessionId, accessToken: sessions.issueToken(holder) };
  },

  'client.logout'(call) {
    call.context.record.sessions.end(call.session());
    return {};
  },
};
