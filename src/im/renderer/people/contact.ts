import type { ContactItem } from '@/common/offers/im';
import type { SnsClient } from '../sns/client';
import type { SnsAnswer, SnsBody } from '@/common/socialNetwork';
import type { ContactSync } from './contactSync';
import type { GroupService } from './groups/groupService';
import type { HeadInfoCache } from './headInfo';
import type { UserSearch } from './userSearch';

/** What other features get of contacts and groups: `CONTACT`. */
export class Contact {
  constructor(
    private readonly sns: SnsClient,
    private readonly contacts: ContactSync,
    private readonly userSearch: UserSearch,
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

  findUser(search: string): ReturnType<UserSearch['findUser']> {
    return this.userSearch.findUser(search);
  }

  updateUserSNSInfo(body: SnsBody): Promise<SnsAnswer<'IFriend/updateUserSNSInfo'> | undefined> {
    return this.sns.post('IFriend/updateUserSNSInfo', body);
  }

  getUserSNSInfo(body?: SnsBody): Promise<SnsAnswer<'IFriend/getUserSNSInfo'> | undefined> {
    return this.sns.post('IFriend/getUserSNSInfo', body);
  }
}
