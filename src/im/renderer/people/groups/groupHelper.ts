import type { FoundUser } from '@/common/offers/im';
import { i18n } from '@/langs';
import { isEmail } from '../../../common/accountText';
import { IM_APP_ID } from '../../../common/application';
import type { SnsAccess } from '../../sns/access';
import type { SnsClient } from '../../sns/client';
import type { GroupInfo, SnsReplies } from '../../sns/operations';
import type { SocialParts } from '../parts';

const SITE_COUNTRIES: Record<number, string> = { 1: 'CN', 5: 'SG', 7: 'DE', 8: 'RU' };

/** The place in the user's settings of a group that says whether the user keeps it. */
const KEPT = 3;

/** What a user to add is looked up by. */
const BY_ACCOUNT = 0;
const BY_ID = 2;
const ACCOUNT_TYPE = { PHONE: 0, EMAIL: 1, ID: 2 };

export interface FoundByAccount {
  /** 200 found or answered, 401 nothing was typed, 402 no answer, 403 no such user. */
  code: number;
  msg: string;
  info: Partial<FoundUser>;
}

export const getSiteCountry = (siteId: number): string | undefined => SITE_COUNTRIES[siteId];

/** The user's settings of a group, and users to add. */
export class SnsGroupHelper {
  constructor(
    private readonly sns: SnsClient,
    private readonly access: SnsAccess,
    private readonly parts: Pick<SocialParts, 'root' | 'database'>,
  ) {}

  async updateUserGrpSettings(settings: {
    grpID: string;
    setFlags?: string;
    stickFlag?: number;
  }): Promise<SnsReplies['IGroup/updateUserGrpSettings']> {
    return (await this.sns.ask('IGroup/updateUserGrpSettings', settings)) ?? {};
  }

  async getUserGrpSettings(grpID: string): Promise<SnsReplies['IGroup/getUserGrpSettings']> {
    return (await this.sns.ask('IGroup/getUserGrpSettings', { grpID })) ?? {};
  }

  /** Puts the group among those that the user keeps, or takes it out. False when the server doesn't do it. */
  async keepGroup(grpID: string, isKept: boolean): Promise<boolean> {
    const settings = await this.sns.ask('IGroup/getUserGrpSettings', { grpID });
    // The other settings would be lost.
    if (!settings) return false;
    const { setFlags = '1000' } = settings;
    const flags = setFlags.slice(0, KEPT) + (isKept ? '1' : '0') + setFlags.slice(KEPT + 1);
    return Boolean(await this.sns.ask('IGroup/updateUserGrpSettings', { grpID, setFlags: flags }));
  }

  /** An empty record where the server doesn't tell. */
  async fetchGroupInfo(grpID: string): Promise<Partial<GroupInfo>> {
    return (await this.sns.ask('IGroup/getGroupInfo', { grpID }))?.groupInfo ?? {};
  }

  /** Finds somebody to add as a friend, by e-mail address, phone number or the id of a known user. */
  async findUserByAccount(text: string): Promise<FoundByAccount> {
    const failed = (code: number, key: string) => ({ code, msg: i18n.t(`IM_MODULE.${key}`), info: {} });
    if (!text.trim()) return failed(401, 'OV_Message_NoEmpty');
    const answer = await this.sns.post('ISNS/FindUserV2', {
      appID: IM_APP_ID,
      accessToken: this.access.accessToken(),
      findContent: text,
      ...(await this.#kindOf(text)),
    });
    if (!answer) return failed(402, 'OV_Message_UnableDelete');
    if (Number(answer.resultCode) !== 0) return failed(403, 'OV_Message_UserNotExist');
    return { code: 200, msg: '', info: answer.FindUserV2Rsp?.findUserInfo?.[0] ?? {} };
  }

  async #kindOf(text: string): Promise<{ findType: number; acctType: number; rCY?: string }> {
    if (isEmail(text)) return { findType: BY_ACCOUNT, acctType: ACCOUNT_TYPE.EMAIL };
    const [user] = await this.parts.database.queryUser(text);
    if (!user) return { findType: BY_ACCOUNT, acctType: ACCOUNT_TYPE.PHONE };
    const isNear = user.site_id === this.parts.root.userInfo.siteId;
    const rCY = isNear ? undefined : user.national_code || getSiteCountry(Number(user.site_id));
    return { findType: BY_ID, acctType: ACCOUNT_TYPE.ID, rCY };
  }
}
