import type { FoundUser } from '@/common/offers/im';
import { i18n } from '@/langs';
import { isEmail, isMobile } from '../../common/accountText';
import { IM_APP_ID } from '../../common/application';
import type { SnsAccess } from '../sns/access';
import type { SnsClient } from '../sns/client';
import type { SocialParts } from './parts';

const SITE_COUNTRIES: Record<number, string> = { 1: 'CN', 5: 'SG', 7: 'DE', 8: 'RU' };

/** What somebody is looked up by. */
const BY_ACCOUNT = 0;
const BY_ID = 2;
const ACCOUNT_TYPE = { PHONE: 0, EMAIL: 1, ID: 2 };

interface Search {
  findType: number;
  acctType: number;
  /** Whose server is asked; without it the user's own. */
  rCY?: string;
}

interface FoundByAccount {
  /** 200 found or answered, 401 nothing was typed, 402 no answer, 403 no such user. */
  code: number;
  msg: string;
  info: Partial<FoundUser>;
}

const getSiteCountry = (siteId: number): string | undefined => SITE_COUNTRIES[siteId];

/** Finds people to add by what they are called. */
export class UserSearch {
  constructor(
    private readonly sns: SnsClient,
    private readonly access: SnsAccess,
    private readonly parts: Pick<SocialParts, 'root' | 'database'>,
  ) {}

  /** The user with this phone number, e-mail address or name, or the key of a text that says why there is none. */
  async findUser(search: string): Promise<{ userInfo: FoundUser & { userID: string } } | { errInfo: string }> {
    const text = search.trim().replace('+', '00');
    if (!text) return { errInfo: 'IM_MODULE.OV_Message_NoEmpty' };
    const acctType = isMobile(text) ? ACCOUNT_TYPE.PHONE : isEmail(text) ? ACCOUNT_TYPE.EMAIL : ACCOUNT_TYPE.ID;
    let answer = await this.#find(text, { findType: BY_ACCOUNT, acctType });
    const home = answer?.FindUserV2Rsp?.findUserInfo?.[0];
    // Users of other sites are described in full by their own server.
    if (home && home.siteID !== this.parts.root.userInfo.siteId) {
      answer = await this.#find(text, { findType: BY_ACCOUNT, acctType, rCY: home.rCY });
    }
    if (!answer) return { errInfo: 'IM_MODULE.OV_Message_No_Net' };
    const user = answer.FindUserV2Rsp?.findUserInfo?.[0];
    return user ? { userInfo: { ...user, userID: String(user.userID) } } : { errInfo: 'IM_MODULE.OV_Message_UserNotExist' };
  }

  /** The user with this e-mail address, phone number or, if known here, id. No page asks in this way yet. */
  async findUserByAccount(text: string): Promise<FoundByAccount> {
    const failed = (code: number, key: string) => ({ code, msg: i18n.t(`IM_MODULE.${key}`), info: {} });
    if (!text.trim()) return failed(401, 'OV_Message_NoEmpty');
    const answer = await this.#find(text, await this.#kindOf(text));
    if (!answer) return failed(402, 'OV_Message_UnableDelete');
    if (Number(answer.resultCode) !== 0) return failed(403, 'OV_Message_UserNotExist');
    return { code: 200, msg: '', info: answer.FindUserV2Rsp?.findUserInfo?.[0] ?? {} };
  }

  #find(findContent: string, search: Search) {
    return this.sns.post('ISNS/FindUserV2', { appID: IM_APP_ID, accessToken: this.access.accessToken(), findContent, ...search });
  }

  async #kindOf(text: string): Promise<Search> {
    if (isEmail(text)) return { findType: BY_ACCOUNT, acctType: ACCOUNT_TYPE.EMAIL };
    const [user] = await this.parts.database.queryUser(text);
    if (!user) return { findType: BY_ACCOUNT, acctType: ACCOUNT_TYPE.PHONE };
    const isNear = user.site_id === this.parts.root.userInfo.siteId;
    const rCY = isNear ? undefined : user.national_code || getSiteCountry(Number(user.site_id));
    return { findType: BY_ID, acctType: ACCOUNT_TYPE.ID, rCY };
  }
}
