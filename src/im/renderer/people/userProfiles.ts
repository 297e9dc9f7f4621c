import { getDefultUrl } from '@/common/defaultPicture';
import type { SnsClient } from '../sns/client';
import type { HeadInfoCache } from './headInfo';
import type { SocialParts } from './parts';

/** What people say of themselves, as the server of their site has it. */
export class UserProfiles {
  constructor(
    private readonly sns: SnsClient,
    private readonly parts: Pick<SocialParts, 'store' | 'root' | 'database'>,
    private readonly headInfo: HeadInfoCache,
  ) {}

  /** Fetches somebody's profile anew, and shows it wherever it is shown. */
  async refresh(userId: string): Promise<void> {
    const { database, root, store } = this.parts;
    const isMe = userId === root.userInfo.userId;
    const userInfoLocal = await database.queryUser(userId);
    const [known] = userInfoLocal;
    const country = isMe ? undefined : known?.national_code;
    const place = country && country !== root.userInfo.countryCode ? { rCY: country } : {};
    const reply = await this.sns.ask('ISNS/getOtherUserInfo', { dstUserID: userId, srcType: 0, ...place });
    if (!reply?.otherUserInfo) return;
    const { nickName = '', rCY, siteID, loginID, userAccount } = reply.otherUserInfo;
    const imageURL = reply.otherUserInfo.imageURL || getDefultUrl(userId);
    const imageURLDownload = reply.otherUserInfo.imageURLDownload || getDefultUrl(userId);
    await database.setUserProfile({
      userID: userId,
      imageURL,
      imageURLDownload,
      nickName,
      nationalCode: rCY ?? known?.national_code,
      siteId: siteID ?? known?.site_id,
      loginID: loginID ?? known?.login_id,
      userAccount: userAccount ?? known?.account,
    });
    if (isMe) {
      root.updateUserInfo({ ...root.userInfo, loginUserName: nickName, nickName, portraitIcon: imageURL });
    } else {
      const account = userAccount ?? known?.account ?? '';
      store.updateContactBaseInfo({ userID: userId, userAccount: account, imageURL, imageURLDownload, nickName });
      // The user may have given them another name meanwhile.
      const [now] = await database.queryUser(userId);
      this.headInfo.addAndUpdateInStroe(userId, imageURL, now?.remark_name || nickName, 'userById');
    }
    await store.changeUserLoaclInfo({ userId, nickName, imageURL, userInfoLocal });
  }
}
