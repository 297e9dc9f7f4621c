import type { FoundUser } from '@/common/offers/im';
import { isMinor } from '@/framework/common/account';
import { i18n } from '@/langs';
import { isEmail, isMobile } from '../../common/accountText';
import { digest, formatPhone } from '../../common/accountDigest';
import type { FriendNotifyRecord } from '../records';
import { siteText } from '../siteText';
import type { SnsClient } from '../sns/client';
import { ACCEPTED, type FriendNotify } from './friendNotify';
import { isNoNickName } from './names';
import type { NewFriends } from './newFriends';
import type { PersonProfile } from './openChatWith';
import type { SocialParts } from './parts';
import type { UserSearch } from './userSearch';

/** Somebody who can be asked to become a friend. */
export interface Stranger extends PersonProfile {
  /** What the person was found by; nothing for somebody from a chat or a card. */
  account?: string;
  /** Nobody becomes their friend without having been asked. */
  needsNote: boolean;
}

/** `type` of the origins of a request to somebody who was searched for, or who is on another site. */
const ORIGIN_SEARCH = 4;
/** `acctType` of a request; a search counts them otherwise. */
const ACCOUNT_TYPE = { NAME: 0, EMAIL: 1, PHONE: 2 };

const ALREADY_FRIENDS = 5;
const TOO_FAST = 1025;
const REFUSED_NOTE = 1026;
const PHONE_NEEDED = 1030;

/** What `result` of a request tells. */
const ASKED: Record<number, (name: string) => string> = {
  0: () => i18n.t('IM_MODULE.OV_Message_AddFriendSuccess'),
  1: () => i18n.t('IM_MODULE.OV_Message_WaitingVerification'),
  2: () => i18n.t('IM_MODULE.OV_Message_ManyAddRequests'),
  3: () => siteText('IM_MODULE.OV_Message_NumberFriendsMax'),
  4: () => siteText('IM_MODULE.OV_Message_OtherNumberFriendsMax'),
  [ALREADY_FRIENDS]: () => siteText('IM_MODULE.OV_Message_OtherAlready_Friend'),
  6: (name) => i18n.t('IM_MODULE.OV_Message_ExistBlackLists', [name]),
};

/** What `result` of an answer to a request tells. */
const ANSWERED: Record<number, () => string> = {
  0: () => siteText('IM_MODULE.OV_Contact_AddedFrdSuccessfully'),
  1: () => siteText('IM_MODULE.OV_Contact_ExpiredInvitation'),
  2: () => siteText('IM_MODULE.OV_Contact_FrdReqMany'),
  3: () => siteText('IM_MODULE.OV_Contact_FrdReqReachesMax'),
  4: () => siteText('IM_MODULE.OV_Contact_FrdResReachesMax'),
  [ALREADY_FRIENDS]: () => siteText('IM_MODULE.OV_Contact_AlreadyFriend'),
};

interface RequestParts extends Pick<SocialParts, 'store' | 'root' | 'database' | 'mesBox'> {
  sns: SnsClient;
  userSearch: UserSearch;
  newFriends: NewFriends;
  friendNotify: FriendNotify;
}

/** People find somebody, ask them, and answer those who ask. Each tells what came of it. */
export class FriendRequests {
  constructor(private readonly parts: RequestParts) {}

  /** The person with this phone number, e-mail address or name; otherwise the text that says why there is none. */
  async find(account: string): Promise<Stranger | string> {
    const { root, userSearch } = this.parts;
    const found = await userSearch.findUser(account);
    if ('errInfo' in found) return i18n.t(found.errInfo);
    const { userInfo } = found;
    // Minors are never found.
    if (isMinor(userInfo.ageGroupFlag)) return i18n.t('IM_MODULE.OV_Message_UserNotExist');
    if (userInfo.userID === root.userInfo.userId) return siteText('IM_MODULE.OV_Message_NotAddYourself_Friend');
    return stranger(userInfo, account.trim().replace('+', '00'));
  }

  /** True when the server has decided. Otherwise the user can mend the note, or try again. */
  async ask(person: Stranger, note: string): Promise<boolean> {
    const { mesBox, newFriends } = this.parts;
    const answer = await this.#send(person, note);
    if (!answer || Number(answer.resultCode) !== 0) {
      const text = refusal(Number(answer?.resultCode));
      if (text) mesBox(text);
      return false;
    }
    const result = answer.result ?? -1;
    if (result === 0) await newFriends.fetch();
    if (result === ALREADY_FRIENDS) await newFriends.correct(person.userId);
    mesBox(ASKED[result]?.(isNoNickName(person.nickName)) ?? i18n.t('IM_MODULE.OV_Message_Operation_failed'));
    return true;
  }

  /** Says yes. */
  async accept(request: FriendNotifyRecord): Promise<void> {
    const { database, friendNotify, mesBox, newFriends, root, sns, store } = this.parts;
    const { frdId } = request;
    const { countryCode, siteId } = root.userInfo;
    const place = await this.#placeOf(frdId);
    const away = place && {
      userrCY: countryCode,
      rCY: countryCode,
      userSiteID: siteId,
      frdrCY: place.rCY,
      frdSiteID: place.siteID,
    };
    const reply = await sns.ask('IFriend/replyAddFrd', { frdUID: frdId, reply: 1, ansNote: '', ...away });
    const result = reply?.result ?? -1;
    const text = ANSWERED[result]?.();
    if (!text) return mesBox(siteText('IM_MODULE.OV_Contact_AddedFrdFailed'));
    const isFriend = result === 0 || result === ALREADY_FRIENDS;
    // A request that a limit has stopped stays open; it has only been seen.
    const type = isFriend ? ACCEPTED : request.type;
    if (isFriend) await newFriends.fetch();
    await database.setFriendNotify({ frdId, type, newlyRecievedNotify: 1 });
    store.updateNewFrdInviteListItem({ frdId, type });
    await friendNotify.getUnreadNum();
    mesBox(text);
    if (isFriend) await this.#deleteAtServer(request, false);
  }

  /** Takes a request off the list. It would come back from a server that hasn't heard of that, so it stays then, which is told. */
  async dismiss(request: FriendNotifyRecord): Promise<void> {
    const { database, friendNotify, mesBox, store } = this.parts;
    if (!(await this.#deleteAtServer(request, true))) return mesBox(i18n.t('IM_MODULE.OV_Message_Operation_failed'));
    await database.deleteFriendNotify(request.frdId);
    store.updateNewFriendInviteList(store.newFriendInviteList.filter(({ frdId }) => frdId !== request.frdId));
    await friendNotify.getUnreadNum();
  }

  /** False without an answer. */
  async #deleteAtServer({ frdId, notifiedSide }: FriendNotifyRecord, isByPerson: boolean): Promise<boolean> {
    const { sns } = this.parts;
    const place = await this.#placeOf(frdId);
    const item = { frdUID: frdId, notifiedSide, deleteBySelf: isByPerson ? 1 : 0, ...place };
    const body = { delFrdAddNotifyList: [item] };
    const answer = await sns.post('IFriend/delFrdNotifyList', body);
    const distant = place ? await sns.post('IFriend/delFrdNotifyList', { ...body, frdrCY: place.rCY }) : answer;
    return answer !== undefined && distant !== undefined;
  }

  /** Where somebody of another site is; nothing for people of the user's own. */
  async #placeOf(userId: string): Promise<{ rCY: string; siteID: number } | undefined> {
    const { database, root } = this.parts;
    const [user] = await database.queryUserSite(userId);
    const isDistant = user?.site_id && root.userInfo.siteId && user.site_id !== root.userInfo.siteId;
    return isDistant ? { rCY: user.national_code ?? '', siteID: user.site_id! } : undefined;
  }

  async #send(person: Stranger, verifyNote: string): Promise<{ resultCode: number; result?: number } | undefined> {
    const { root, sns } = this.parts;
    const { userId: frdUID, account, nationalCode, siteId } = person;
    const { countryCode, siteId: ownSite } = root.userInfo;
    const own = { type: ORIGIN_SEARCH, desc: '', rCY: countryCode, siteID: ownSite };
    const isDistant = siteId && siteId !== ownSite;
    if (account && !isDistant) {
      const answer = await sns.post('IFriend/addFriendV2', {
        frdUID,
        accountDigest: await digest(account),
        userAccount: formatPhone(account),
        acctType: isMobile(account) ? ACCOUNT_TYPE.PHONE : isEmail(account) ? ACCOUNT_TYPE.EMAIL : ACCOUNT_TYPE.NAME,
        verifyNote,
        frdOrigin: own,
        myOrigin: own,
      });
      return answer && { resultCode: answer.resultCode, result: answer.AddFriendV2Rsp?.result };
    }
    const origins = isDistant && { frdOrigin: { ...own, rCY: nationalCode, siteID: siteId }, myOrigin: own };
    const answer = await sns.post('IFriend/addFriend', {
      frdUID,
      frdSiteID: isDistant ? siteId : '',
      verifyNote,
      frdrCY: countryCode,
      ...origins,
    });
    return answer && { resultCode: answer.resultCode, result: answer.AddFriendRsp?.result };
  }
}

/** Why a request has not reached the other person; nothing where the way to the server has told it. */
function refusal(code: number): string | undefined {
  if (Number.isNaN(code)) return i18n.t('IM_MODULE.OV_Message_No_Net');
  if (code === PHONE_NEEDED) return undefined;
  if (code === REFUSED_NOTE) return i18n.t('IM_MODULE.OV_Contain_Limited_text');
  return code === TOO_FAST ? i18n.t('IM_MODULE.OV_Message_Operation_Fast') : i18n.t('IM_MODULE.OV_Message_Operation_failed');
}

const stranger = ({ userID, nickName = '', imageURL = '', needVerify, rCY, siteID }: FoundUser, account: string): Stranger => ({
  userId: String(userID),
  nickName,
  remarkName: '',
  picture: imageURL,
  account,
  needsNote: needVerify === 1,
  nationalCode: rCY,
  siteId: siteID,
});
