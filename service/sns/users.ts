/*
 * Answers searches for people and lookups by id. Both operations start from the same public
 * fields, so what a stranger learns is settled in one place, and a lookup adds the account name
 * just for oneself and one's friends. A single person who can't be found is a refusal, whereas a
 * list leaves unknown ids out.
 */
import { portraitAddress } from '../account/portrait';
import type { Account } from '../record';
import { Refusal } from '../refusal';
import { toId, wrongRequest, type Call, type Operations } from './call';
import { RESULT } from './codes';

const LARGEST_LOOKUP = 10;

/** What everybody may know of a person. */
export function publicInfo({ context }: Call, { id, nickname, country, site, ageGroup }: Account) {
  const imageURL = portraitAddress(context, id);
  return {
    userID: Number(id),
    nickName: nickname,
    imageURL,
    imageURLDownload: imageURL,
    ageGroupFlag: ageGroup,
    rCY: country,
    siteID: site,
  };
}

function findAccount(call: Call): Account | undefined {
  const { accounts } = call.context.record;
  const text = call.text('findContent').trim();
  if (call.number('findType') === 2) return accounts.get(text);
  // Clients write the "+" of a phone number as "00".
  const account = accounts.find(text) ?? accounts.find(text.replace(/^00/, '+'));
  // Searching by name or phone needs a 1 at index 4 of the flags: "10001" can be found, "10000000"
  // can't, except by its owner. The search by id has returned before this.
  return account?.privacyFlags[4] === '1' || account?.id === call.account.id ? account : undefined;
}

/**
 * Signing in and out are exempt from the type because the server answers them before it looks into
 * this table.
 */
export const userOperations: Operations<'ISNS', 'LoginSNS' | 'loginSNS' | 'logoutSNS'> = {
  FindUserV2(call) {
    const account = findAccount(call);
    if (!account) throw new Refusal(RESULT.unknownUser, 'Nobody was found');
    const found = {
      ...publicInfo(call, account),
      region: { nationalCode: account.country },
      srvNationalCode: account.country,
      needVerify: Number(account.privacyFlags[0]),
      userType: 0,
    };
    return { findUserInfo: [found] };
  },

  getOtherUserInfo(call) {
    const { accounts, friends } = call.context.record;
    const look = (id: string) => {
      const account = accounts.get(id);
      if (!account) return undefined;
      const isClose = id === call.account.id || friends.are(call.account.id, id);
      // Accounts have one name, and no other to sign in with.
      return { ...publicInfo(call, account), userAccount: isClose ? account.name : '', loginID: undefined };
    };
    if (call.has('otherUserList')) {
      const wanted = call.records('otherUserList');
      if (wanted.length > LARGEST_LOOKUP) throw wrongRequest(`More than ${LARGEST_LOOKUP} users`);
      // Unknown ids become empty arrays that flatMap removes, so the reply can be shorter than the
      // request and must be matched by userID, not by position.
      return { otherUserInfoList: wanted.flatMap(({ dstUserID }) => look(toId(dstUserID)) ?? []) };
    }
    const otherUserInfo = look(call.id('dstUserID'));
    if (!otherUserInfo) throw new Refusal(RESULT.unknownUser, 'Nobody has this id');
    return { otherUserInfo };
  },
};
