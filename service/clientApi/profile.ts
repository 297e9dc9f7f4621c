/*
 * Reads and changes an account's profile and settings. The changing methods resolve the account
 * first, check the new value and only then write it to the record, so a refusal leaves the account
 * as it was.
 */
import { portraitAddress } from '../account/portrait';
import type { ServiceContext } from '../context';
import type { Account } from '../record';
import { Refusal } from '../refusal';
import { wrongRequest, type Method } from './call';
import { RESULT } from './codes';
import { hasRefusedWords, isNickname } from './nickname';

function userInfo(context: ServiceContext, { id, name, nickname, country, site, ageGroup }: Account) {
  return {
    userId: id,
    nickName: nickname,
    loginUserName: name,
    portraitIcon: portraitAddress(context, id),
    userCountryCode: country,
    countryCode: country,
    homeCountry: country,
    siteId: site,
    userSiteId: site,
    ageGroupFlag: ageGroup,
  };
}

export const profileMethods: Record<string, Method> = {
  'client.userinfo'(call) {
    // The access token alone is enough here: no session is read, and no user id is compared.
    return { userInfo: userInfo(call.context, call.accountOfToken(call.text('accessToken'))) };
  },

  'client.updateUserInfo'(call) {
    const { id } = call.account();
    const nickname = call.text('nickName');
    if (!isNickname(nickname)) throw wrongRequest('nickName is empty or too long');
    // Comes after the length check, so a name that is both too long and refused gets
    // `wrongRequest`.
    if (hasRefusedWords(nickname)) throw new Refusal(RESULT.refusedWords, 'nickName has refused words');
    call.context.record.accounts.change(id, { nickname });
    return {};
  },

  'client.getSettings'(call) {
    return { settings: { biSwitch: call.account().analytics } };
  },

  'client.setSettings'(call) {
    const { id } = call.account();
    const biSwitch = call.text('biSwitch');
    // Kept as text: `0` passes, an empty value or `10` doesn't.
    if (!/^\d$/.test(biSwitch)) throw wrongRequest('biSwitch is no digit');
    call.context.record.accounts.change(id, { analytics: biSwitch });
    return { settings: { biSwitch } };
  },
};
