import { getDefultUrl } from '@/common/defaultPicture';
import { httpClient } from '@/framework/common/http';
import type { Id } from '../../common/databaseRecords';
import { forSameUser } from '../database';
import type { HeadEntry } from '../records';
import type { SocialParts } from './parts';

export const GROUP_PICTURE = 'static/icons/team_icon.png';
const GROUP = 2;
const DOWNLOAD_TIME = 15_000;

export interface HeadInfo {
  /** The remark name, else the nick name; may be empty. */
  name: string;
  img_url: string;
}

/** Some stored fields hold the name of what was missing. */
const isPresent = (value: string | null | undefined): value is string =>
  Boolean(value) && value !== 'undefined' && value !== 'null';

/** Names and pictures of users and groups: from the store's lists, the database, or the picture's own address. */
export class HeadInfoCache {
  readonly #running = new Map<string, Promise<HeadInfo>>();

  constructor(private readonly parts: Pick<SocialParts, 'store' | 'root' | 'database'>) {}

  /** Chat type 2 is a group, everything else a user. */
  async getHeadInfo(id: Id, chatType: number | string): Promise<HeadInfo> {
    const userId = String(id ?? '');
    const isGroup = Number(chatType) === GROUP;
    const known = isGroup ? undefined : this.#knownUser(userId);
    if (known) return known;
    if (!isPresent(userId) || !chatType) return { name: '', img_url: isGroup ? GROUP_PICTURE : getDefultUrl(id) };
    // A list asks for the same sender many times at once.
    const key = `${this.#owner()}:${isGroup}:${userId}`;
    let running = this.#running.get(key);
    if (!running) {
      running = isGroup ? this.#storedGroup(userId) : this.#storedUser(userId);
      running = running.finally(() => this.#running.delete(key));
      this.#running.set(key, running);
    }
    return running;
  }

  /** Fills the lists anew from the database. */
  async initCatchList(): Promise<void> {
    await Promise.all([this.#readUsers(), this.#readGroups()]);
  }

  /** For a group, or with the kind `userById` for a user. */
  addAndUpdateInStroe(id: string, picture: string | undefined, name = '', kind?: 'userById'): void {
    const { store } = this.parts;
    if (kind) store.updateAddUserByIdList({ key: id, value: { img: picture || getDefultUrl(id), name } });
    else store.updateAddGrpList({ key: id, value: { img: picture || GROUP_PICTURE, name } });
  }

  deletGrpInStroe(groupId: string): void {
    this.parts.store.delGrpList(groupId);
  }

  #knownUser(userId: string): HeadInfo | undefined {
    const { root, store } = this.parts;
    const { userInfo } = root;
    if (userId && userId === String(userInfo.userId)) {
      return { name: userInfo.nickName ?? '', img_url: userInfo.portraitIcon || getDefultUrl(userId) };
    }
    const friend = store.contactList.find(({ frdUID }) => frdUID === userId);
    if (friend) return { name: friend.remarkName || friend.nickName, img_url: friend.imageURL || getDefultUrl(userId) };
    const entry = store.userByIdList[userId];
    return entry && { name: entry.name, img_url: entry.img };
  }

  async #storedUser(userId: string): Promise<HeadInfo> {
    const { database } = this.parts;
    const picture = getDefultUrl(userId);
    const [row] = await database.queryUserHead(userId);
    if (!row) return { name: '', img_url: picture };
    const name = row.remark_name || row.nick_name || '';
    const answer = (img_url: string): HeadInfo => {
      this.addAndUpdateInStroe(userId, img_url, name, 'userById');
      return { name, img_url };
    };
    const { image_url: address, image_url_download: downloaded } = row;
    if (isPresent(downloaded)) return answer(downloaded);
    if (!isPresent(address) || address === picture) return answer(picture);
    const data = await this.#download(address);
    if (!data) return answer(picture);
    await database.setUserImageDownload({ userId, imageUrlDownload: data });
    return answer(address);
  }

  async #storedGroup(groupId: string): Promise<HeadInfo> {
    const { database } = this.parts;
    const [row] = await database.queryGroupHead(groupId);
    if (!row) return { name: '', img_url: GROUP_PICTURE };
    const name = row.group_name ?? '';
    const answer = (img_url: string): HeadInfo => {
      this.addAndUpdateInStroe(groupId, img_url, name);
      return { name, img_url };
    };
    const { group_image_url: address, group_image_download_url: downloaded } = row;
    if (isPresent(downloaded)) return answer(downloaded);
    if (!isPresent(address) || address === GROUP_PICTURE) return { name, img_url: GROUP_PICTURE };
    const data = await this.#download(address);
    if (!data) return answer(GROUP_PICTURE);
    await database.setGroupImageDownload({ grpID: groupId, imageUrlDownload: data });
    return answer(address);
  }

  async #readUsers(): Promise<void> {
    const users: Record<string, HeadEntry> = {};
    for (const row of await this.parts.database.queryAllUsers()) {
      const { user_id: userId, image_url: address, image_url_download: img } = row;
      if (!userId || !isPresent(address) || address === getDefultUrl(userId) || !isPresent(img)) continue;
      users[userId] = { img, name: row.remark_name || row.nick_name || '' };
    }
    this.parts.store.updateUserByIdList(users);
  }

  async #readGroups(): Promise<void> {
    const groups: Record<string, HeadEntry> = {};
    for (const { group_id, group_image_url, group_name } of await this.parts.database.queryAllGroups()) {
      const img = isPresent(group_image_url) ? group_image_url : undefined;
      if (group_id && (img || group_name)) groups[group_id] = { img: img ?? GROUP_PICTURE, name: group_name ?? '' };
    }
    this.parts.store.updateGrpList(groups);
  }
  /** The picture as a data address; nothing when it can't be had. */
  async #download(address: string): Promise<string | undefined> {
    const get = () =>
      httpClient.get<Uint8Array>(address, { responseType: 'bytes', timeout: DOWNLOAD_TIME }).catch(() => undefined);
    const answer = await forSameUser(this.#owner, get);
    if (!answer) return undefined;
    let characters = '';
    for (const byte of answer.data) characters += String.fromCharCode(byte);
    return `data:image/jpeg;base64,${btoa(characters)}`;
  }

  readonly #owner = () => this.parts.root.userInfo.userId;
}
