import { getDefultUrl } from '@/common/defaultPicture';
import type { ContactItem } from '@/common/offers/im';
import { serial } from '@/common/serial';
import { scopedLogger } from '@/framework/common/logger';
import type { USER, Whole } from '../../common/databaseRecords';
import { GONE } from '../../common/messageValues';
import type { SnsClient } from '../sns/client';
import type { FriendEntry } from '@/common/socialNetwork';
import { fetchChanges } from '../sns/pages';
import type { DeletedChats } from './deletedChats';
import { getOtherUserInfo } from './otherSites';
import type { SocialParts } from './parts';

const log = scopedLogger('getContactList', 'imsns');

const FRIEND = 0;
const NO_FRIEND = -1;
/** Accounts of the service itself, which are nobody's contacts. */
const SERVICE_ACCOUNT = 1;

interface Friend extends Omit<FriendEntry, 'frdUID'> {
  id: string;
}

/** Keeps the stored friends and the store's contact list in step with the social network. */
export class ContactSync {
  readonly #inTurn = serial();
  /** Storing friends and storing a name take turns: one would undo the other. */
  readonly #storing = serial();
  /** What the user calls these friends is newer than the list that is being fetched. */
  #named = new Set<string>();
  #endWait!: () => void;
  readonly #firstList = new Promise<void>((resolve) => (this.#endWait = resolve));

  constructor(
    private readonly sns: SnsClient,
    private readonly parts: Pick<SocialParts, 'store' | 'root' | 'database'>,
    private readonly deletedChats: DeletedChats,
    /** Friends of whom the server doesn't know yet what the user calls them. */
    private readonly unnamed: () => Promise<string[]>,
  ) {}

  /** Ends with the window's first friend list, or when there can be none. The store holds the friends then. */
  waittingFetchContact(): Promise<void> {
    return this.#firstList;
  }

  /** The friends after a synchronisation; the stored ones where the server can't be asked. */
  async getContactLists(): Promise<readonly ContactItem[]> {
    await this.syncContacts();
    return this.parts.store.contactList;
  }

  /** Fetches the friend list anew. False while the server can't be asked: nobody is to be taken for a stranger then. */
  async syncContacts(): Promise<boolean> {
    try {
      return await this.#inTurn(() => this.#sync());
    } catch (error) {
      log.error('The contacts could not be fetched:', error);
      return false;
    }
  }

  /** Those who were no friends before, each once, whoever has fetched them. */
  async fetchNewFriends(): Promise<ContactItem[]> {
    const { store } = this.parts;
    await this.syncContacts();
    const added = new Set(store.newAddFriend);
    store.setNewAddFriend([]);
    return store.contactList.filter(({ frdUID }) => added.has(frdUID));
  }

  /** The first list after signing in, for which others wait. Without a session the stored friends have to do. */
  async initConstact(hasSession: boolean): Promise<void> {
    if (hasSession) await this.syncContacts();
    else await this.showStored().catch((error: unknown) => log.error('The stored contacts could not be read:', error));
    log.info('init contact finished');
    this.#endWait();
  }

  /** Fills the store's list from the database. */
  async showStored(): Promise<void> {
    const rows = await this.parts.database.queryFriends(FRIEND);
    this.parts.store.setContactList(
      rows.map((row) =>
        toContact({
          id: row.user_id!,
          imageURL: row.image_url ?? '',
          nickName: row.nick_name ?? '',
          remarkName: row.remark_name ?? '',
          relation: row.relation ?? 0,
          rCY: row.national_code ?? undefined,
          siteID: row.site_id ?? undefined,
        }),
      ),
    );
  }

  async storeName(userId: string, remarkName: string): Promise<void> {
    this.#named.add(userId);
    await this.#storing(() => this.parts.database.setRemarkName(remarkName, userId));
  }

  /** Takes out a removed friend with the conversation and its messages. */
  async ifState1({ frdUID, rCY, siteID }: Pick<FriendEntry, 'rCY' | 'siteID'> & { frdUID: string }): Promise<void> {
    const { store, database } = this.parts;
    const [known] = await database.queryUsersByIds([frdUID]);
    await database.setUserRelation({
      userId: frdUID,
      isFriend: NO_FRIEND,
      relation: NO_FRIEND,
      blacklist: known?.black_list_state,
      nationalCode: rCY,
      siteId: siteID,
    });
    store.setContactList(store.contactList.filter((contact) => contact.frdUID !== frdUID));

    await this.deletedChats.delete(frdUID);
    await database.deleteAddedFriendNotify(frdUID);
    store.updateNewFriendInviteList(store.newFriendInviteList.filter(({ frdId }) => frdId !== frdUID));
  }

  async #sync(): Promise<boolean> {
    const { store, database } = this.parts;
    if (!store.contactList.length) await this.showStored();
    const known = new Set(store.contactList.map(({ frdUID }) => frdUID));

    this.#named = new Set();
    for (const id of await this.unnamed()) this.#named.add(id);
    const home = await this.#changes('contact_oldVersion', 0);
    // Friends are shown before the other sites have answered.
    if (!store.contactList.length && home.friends.length) store.setContactList(home.friends.map(toContact));

    const away = await this.#changes('contact_RCY', 1);
    const { users, isPartial } = await getOtherUserInfo(this.sns, away.friends);
    const remarks = new Map(away.friends.map(({ id, remarkName }) => [id, remarkName]));
    const friends: Friend[] = [
      ...home.friends,
      ...users.map(({ userID, ...user }) => ({ ...user, id: String(userID), remarkName: remarks.get(String(userID)) })),
    ];

    if (friends.length) {
      await this.#storing(async () => {
        await this.#save(friends);
        await this.showStored();
      });
      // It may have been opened before its friend was stored.
      if (friends.some(({ id }) => id === store.currentChatId)) await store.refreshCurrentGroup();
    }
    const awayVersion = isPartial || !away.hasEntries ? undefined : away.version;
    if (awayVersion !== undefined) await database.setVersion('contact_RCY', awayVersion);
    if (home.version !== undefined) await database.setVersion('contact_oldVersion', home.version);
    log.info('ContactList init success');
    // With nothing known before, all of them are new here but not new friends.
    const isFirst = !known.size && !home.oldVersion;
    const added = isFirst ? [] : friends.map(({ id }) => id).filter((id) => !known.has(id));
    store.setNewAddFriend([...store.newAddFriend, ...added]);
    return !home.isPartial && !away.isPartial && !isPartial;
  }

  /** The changed friends of the user's site (0) or of all others (1); those who are none any more are taken out. */
  async #changes(versionName: string, crossSite: 0 | 1) {
    const { database, root } = this.parts;
    const oldVersion = await database.getVersion(versionName);
    const { entries, version, isPartial } = await fetchChanges(
      this.sns,
      'IFriend/getUserFrdInfoList',
      { oldVersion, crossSite },
      ({ userFrdInfoList }) => userFrdInfoList,
    );
    const friends: Friend[] = [];
    for (const { frdUID, ...entry } of entries) {
      if (!crossSite && entry.userType === SERVICE_ACCOUNT) continue;
      const id = String(frdUID);
      const rCY = crossSite ? entry.rCY : entry.region?.nationalCode || root.userInfo.countryCode;
      if (entry.state === GONE) await this.ifState1({ frdUID: id, rCY, siteID: entry.siteID });
      else friends.push({ ...entry, id, rCY });
    }
    return { friends, oldVersion, version, isPartial, hasEntries: entries.length > 0 };
  }

  async #save(friends: Friend[]): Promise<void> {
    const { database } = this.parts;
    const rows = await database.queryUsersByIds(friends.map(({ id }) => id));
    const stored = new Map(rows.map((row) => [row.user_id, row]));
    await database.saveUsers(
      friends.map(({ id, imageURL = '', nickName = '', remarkName = '', relation = 0, rCY, siteID }) => {
        const before = stored.get(id);
        const own = before?.remark_name ?? '';
        return {
          userId: id,
          imageUrl: imageURL,
          imageUrlDownload: before?.image_url === imageURL ? before.image_url_download : undefined,
          nickName,
          // A name that the user gave them before counts from now on.
          remarkName: this.#named.has(id) ? own : remarkName || (before?.is_friend === FRIEND ? '' : own),
          isFriend: FRIEND,
          blackList: before?.black_list_state ?? 0,
          relation,
          nationalCode: rCY,
          siteId: siteID,
          account: before?.account,
          loginID: before?.login_id,
          needVerify: before?.need_verify,
          gender: before?.gender,
          ageGroupFlag: before?.age_group_flag,
          phoneNumber: before?.phone_number,
        } satisfies Whole<typeof USER>;
      }),
    );
  }
}

function toContact({ id, imageURL, nickName = '', remarkName = '', relation = 0, rCY, siteID }: Friend): ContactItem {
  return {
    frdUID: id,
    imageURL: imageURL || getDefultUrl(id),
    nickName,
    remarkName,
    relation,
    nationalCode: rCY,
    siteId: siteID,
  };
}
