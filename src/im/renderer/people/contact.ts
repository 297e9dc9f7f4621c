import type { ContactItem, FoundUser } from '@/common/offers/im';
import { isEmail, isMobile } from '../../common/accountText';
import { IM_APP_ID } from '../../common/application';
import type { SnsAccess } from '../sns/access';
import type { SnsClient } from '../sns/client';
import type { SnsAnswer, SnsBody } from '../sns/operations';
import type { ContactSync } from './contactSync';
import type { GroupService } from './groups/groupService';
import type { HeadInfoCache } from './headInfo';
import type { SocialParts } from './parts';

const ACCOUNT_TYPE = { PHONE: 0, EMAIL: 1, ID: 2 };

/** What other features get of contacts and groups: `CONTACT`. */
export class Contact {
  constructor(
    private readonly sns: SnsClient,
    private readonly access: SnsAccess,
    private readonly parts: Pick<SocialParts, 'root'>,
    private readonly contacts: ContactSync,
    private readonly groupService: GroupService,
    private readonly headInfo: HeadInfoCache,
  ) {}

  async getUserContactList(): Promise<readonly ContactItem[]> {
    void this.headInfo.initCatchList();
    return this.contacts.getContactLists();
  }

  getGroupList(): ReturnType<GroupService['getGroupList']> {
    return this.groupService.getGroupList();
  }

  async findUser(search: string): Promise<{ userInfo: FoundUser & { userID: string } } | { errInfo: string }> {
    const text = search.trim().replace('+', '00');
    if (!text) return { errInfo: 'IM_MODULE.OV_Message_NoEmpty' };
    const acctType = isMobile(text) ? ACCOUNT_TYPE.PHONE : isEmail(text) ? ACCOUNT_TYPE.EMAIL : ACCOUNT_TYPE.ID;
    const find = async (place: SnsBody = {}) => {
      const body = {
        appID: IM_APP_ID,
        findType: 0,
        accessToken: this.access.accessToken(),
        findContent: text,
        acctType,
      };
      return this.sns.post('ISNS/FindUserV2', { ...body, ...place });
    };
    let answer = await find();
    const home = answer?.FindUserV2Rsp?.findUserInfo?.[0];
    // Users of other sites are described in full by their own server.
    if (home && home.siteID !== this.parts.root.userInfo.siteId) answer = await find({ rCY: home.rCY });
    if (!answer) return { errInfo: 'IM_MODULE.OV_Message_No_Net' };
    const user = answer.FindUserV2Rsp?.findUserInfo?.[0];
    return user
      ? { userInfo: { ...user, userID: String(user.userID) } }
      : { errInfo: 'IM_MODULE.OV_Message_UserNotExist' };
  }

  updateUserSNSInfo(body: SnsBody): Promise<SnsAnswer<'IFriend/updateUserSNSInfo'> | undefined> {
    return this.sns.post('IFriend/updateUserSNSInfo', body);
  }

  getUserSNSInfo(body?: SnsBody): Promise<SnsAnswer<'IFriend/getUserSNSInfo'> | undefined> {
    return this.sns.post('IFriend/getUserSNSInfo', body);
  }
}
