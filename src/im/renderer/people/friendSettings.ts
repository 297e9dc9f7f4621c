import type { ContactItem } from '@/common/offers/im';
import { serialByKey } from '@/common/serial';
import { i18n } from '@/langs';
import { quietly } from '../database';
import type { SnsClient } from '../sns/client';
import type { ContactSync } from './contactSync';
import type { DeletedChats } from './deletedChats';
import type { HeadInfoCache } from './headInfo';
import type { PersonProfile } from './openChatWith';
import { UntilDone } from '../untilDone';
import type { SocialParts } from './parts';

const NO_FRIEND = -1;
/** The two are no friends: nothing to remove, and nothing but this client needs the name. */
const NOT_FRIENDS = 1007;

/** What the user calls a person, and whether that is a friend. */
export class FriendSettings {
  /** Friends of whom the server doesn't know yet what the user calls them. */
  readonly #unnamed: UntilDone<string>;
  /** A friend's names reach the server one after the other: the last one is the one that is stored. */
  readonly #inTurn = serialByKey();

  constructor(
    private readonly sns: SnsClient,
    private readonly parts: Pick<SocialParts, 'store' | 'root' | 'database' | 'mesBox'>,
    private readonly contacts: ContactSync,
    private readonly headInfo: HeadInfoCache,
    private readonly deletedChats: DeletedChats,
  ) {
    this.#unnamed = new UntilDone('unnamed_friends', parts.database, String, (userId) => this.#tellName(userId));
  }

  /** Tells the server what the user calls a friend, as soon as it answers. */
  tellName(userId: string): Promise<void> {
    return this.#unnamed.do(userId);
  }

  /** Their ids. */
  unnamed(): Promise<string[]> {
    return this.#unnamed.keys();
  }

  /** Goes on with what the last session has left. */
  resume(): Promise<void> {
    return this.#unnamed.resume();
  }

  end(): void {
    this.#unnamed.end();
  }

  /** Gives the person a name that only the user sees; an empty one takes it back. False when that failed, which is told. */
  async rename(person: PersonProfile, remarkName: string): Promise<boolean> {
    const { mesBox, store } = this.parts;
    const { userId, nationalCode, siteId } = person;
    if (store.isFriend(userId) && this.sns.hasSession) {
      return this.#inTurn(userId, async () => {
        const isTold = await this.tellRemark({ frdUID: userId, remarkName, nationalCode, siteId });
        if (isTold) await this.keepRemark(person, remarkName);
        else mesBox(i18n.t('IM_MODULE.OV_Message_Operation_failed'));
        return isTold;
      });
    }
    await this.keepRemark(person, remarkName);
    // The server may be silent since the start, or they have become friends just now.
    if (store.isFriend(userId)) void quietly(this.tellName(userId));
    return true;
  }

  async tellRemark(friend: Pick<ContactItem, 'frdUID' | 'remarkName' | 'nationalCode' | 'siteId'>): Promise<boolean> {
    const { frdUID, remarkName, nationalCode: frdrCY, siteId: frdSiteID } = friend;
    const body = { frdUID, remarkName, frdrCY, frdSiteID };
    return isDone(await this.sns.post('IFriend/updateUserFrdSettings', body));
  }

  /** False while the server leaves it unanswered. */
  #tellName(frdUID: string): Promise<boolean> {
    const { sns } = this;
    return this.#inTurn(frdUID, async () => {
      const [user] = await this.parts.database.queryUser(frdUID);
      const place = { nationalCode: user?.national_code ?? undefined, siteId: user?.site_id ?? undefined };
      const tell = () => this.tellRemark({ frdUID, remarkName: user?.remark_name ?? '', ...place });
      return sns.isAnswering(() => sns.inBackground(tell));
    });
  }

  /** Shows the person under this name, for the user alone and without telling the server. */
  async keepRemark(person: PersonProfile, remarkName: string): Promise<void> {
    const { database, store } = this.parts;
    const { userId, nickName, picture } = person;
    const name = remarkName || nickName;
    await this.#storeStranger(person);
    await this.contacts.storeName(userId, remarkName);
    if (person.remarkName) await database.restoreMemberNickname(nickName, userId, person.remarkName);
    store.setContactList(
      store.contactList.map((contact) => (contact.frdUID === userId ? { ...contact, remarkName } : contact)),
    );
    this.headInfo.addAndUpdateInStroe(userId, picture, name, 'userById');
    store.updateNewFriendInviteList(
      store.newFriendInviteList.map((request) => (request.frdId === userId ? { ...request, remarkName } : request)),
    );
    await store.changgeUserRemarkName({ userId, remarkName: name });
  }

  /** Ends the friendship; the conversation goes, too. False when that failed, which is told. */
  remove(person: PersonProfile): Promise<boolean> {
    return this.deletedChats.byUser(person.userId, () => this.#remove(person));
  }

  async #remove({ userId: frdUID, nationalCode: rCY, siteId: siteID }: PersonProfile): Promise<boolean> {
    const { database, mesBox, root } = this.parts;
    const { countryCode } = root.userInfo;
    const place = rCY && rCY !== countryCode ? { rCY: countryCode, siteID } : {};
    const answer = await this.sns.post('IFriend/delFriend', { frdUID, ...place });
    if (!isDone(answer)) {
      mesBox(answer?.CException?.errorDesc || i18n.t('IM_MODULE.OV_Message_Operation_failed'));
      return false;
    }
    await database.setRemarkName('', frdUID);
    await this.contacts.ifState1({ frdUID, rCY, siteID });
    mesBox(i18n.t('IM_MODULE.OV_Message_DeleteFriendSuccess'));
    return true;
  }

  async #storeStranger({ userId, nickName, picture, nationalCode, siteId }: PersonProfile): Promise<void> {
    const { database } = this.parts;
    if ((await database.queryUser(userId)).length) return;
    const relation = { isFriend: NO_FRIEND, relation: NO_FRIEND, blackList: 0 };
    await database.saveUser({ userId, nickName, imageUrl: picture, nationalCode, siteId, ...relation });
  }
}

const isDone = (answer: { resultCode: number } | undefined) => [0, NOT_FRIENDS].includes(Number(answer?.resultCode));
