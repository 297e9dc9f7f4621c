import { getDefultUrl } from '@/common/defaultPicture';
import { serialByKey } from '@/common/serial';
import { scopedLogger } from '@/framework/common/logger';
import type { GROUP, Id, Whole } from '../../../common/databaseRecords';
import { GONE } from '../../../common/messageValues';
import { SignedOut } from '../../database';
import type { SnsClient } from '../../sns/client';
import type { GroupInfo, MemberEntry, OtherUser } from '@/common/socialNetwork';
import { fetchChanges } from '../../sns/pages';
import { GROUP_PICTURE, type HeadInfoCache } from '../headInfo';
import { memberName, updateManagerToFirst } from '../names';
import { getOtherUserInfo } from '../otherSites';
import type { SocialParts } from '../parts';

const log = scopedLogger('getContactList', 'imsns');

/** A group as the server describes it, with the user's own choice to keep a chat group among the contacts. */
export type KnownGroup = Partial<GroupInfo> & { saveToGroupMode?: number };

export interface DisplayMember {
  joinTime: string | null;
  mbUIDStr: string;
  user_id: string;
  nick_name: string;
  image_url: string;
}

/** "ignored": the user is not in the group. "unanswered": the same is to be asked for again. */
export type Taken = 'stored' | 'ignored' | 'unanswered';

/**
 * Keeps the stored groups and their members in step with the servers of the groups' countries. What concerns one group
 * runs one after the other: two at once would undo each other.
 */
export class MemberSync {
  readonly #inTurn = serialByKey();

  constructor(
    private readonly sns: SnsClient,
    private readonly parts: Pick<SocialParts, 'store' | 'root' | 'database'>,
    private readonly headInfo: HeadInfoCache,
  ) {}

  /** The members after a synchronisation, the manager first. Nothing asks for them in this way yet. */
  async getContactMemberListRCY(groupId: Id, group: KnownGroup = {}): Promise<DisplayMember[]> {
    const { database } = this.parts;
    await this.#inTurn(String(groupId), () => this.#sync(String(groupId), group));
    const [[stored], members] = await Promise.all([database.queryGroup(groupId), database.queryMembers(groupId)]);
    const shown = members.filter(({ user_id }) => user_id && user_id !== 'undefined');
    return Promise.all(
      updateManagerToFirst(shown, stored?.manager_id).map(async (member) => {
        const userId = member.user_id!;
        return {
          joinTime: member.join_time,
          mbUIDStr: userId,
          user_id: userId,
          nick_name: memberName(member),
          image_url: (await this.headInfo.getHeadInfo(userId, 1)).img_url || getDefultUrl(userId),
        };
      }),
    );
  }

  /** Fetches a group with what changed among its members; then they show everywhere. Without `saveToGroupMode` the user's choice stays. */
  async syncGroup(groupId: Id, own: Pick<KnownGroup, 'saveToGroupMode'> = {}): Promise<Taken> {
    const grpID = String(groupId);
    try {
      const taken = await this.#inTurn(grpID, async (): Promise<Taken> => {
        const answer = await this.sns.post('IGroup/getGroupInfo', { grpID });
        const group = answer?.GetGroupInfoRsp?.groupInfo;
        if (!group) return answer ? 'ignored' : 'unanswered';
        return (await this.#sync(grpID, { ...group, ...own })) ? 'stored' : 'unanswered';
      });
      if (taken === 'stored') await this.parts.store.showGroup(grpID);
      return taken;
    } catch (error) {
      if (error instanceof SignedOut) throw error;
      log.error(`Group ${grpID} could not be fetched:`, error);
      return 'unanswered';
    }
  }

  /** An empty record where the server doesn't tell. */
  async fetchGroupInfo(grpID: string): Promise<Partial<GroupInfo>> {
    return (await this.sns.ask('IGroup/getGroupInfo', { grpID }))?.groupInfo ?? {};
  }

  /** Stores what the members are called, and nothing else of them. What is known already stays. */
  async storeNames(grpID: string, rCY?: string): Promise<void> {
    const { database, root } = this.parts;
    const { entries } = await this.#fetchMembers({ grpID, rCY, oldVersion: '' });
    const near = entries
      .filter(({ siteID }) => siteID === root.userInfo.siteId)
      .map((member) => ({ ...member, userID: member.mbUIDStr, nickName: member.userNickname }));
    const users = [...near, ...(await this.#elsewhere(entries, root.userInfo.siteId))];

    const rows = await database.queryUsersByIds(users.map(({ userID }) => userID));
    const stored = new Map(rows.map((row) => [row.user_id, row]));
    for (const { userID, nickName, imageURL, imageURLDownload } of users) {
      const userId = String(userID);
      const row = stored.get(userId);
      if (!row) await database.saveUser({ userId, nickName, imageUrl: imageURL, imageUrlDownload: imageURLDownload });
      else if (!row.nick_name && nickName) await database.setUserNick({ userId, nickName });
    }
  }

  /** The user is in the group no longer. */
  async leaveGroup(grpID: string): Promise<void> {
    await this.#inTurn(grpID, () => this.parts.database.setGroupState({ grpID, state: GONE }));
  }

  /** Deletes the group with its members. What is being fetched of it would store it again, so that ends first. */
  async deleteGroup(grpID: string): Promise<void> {
    const { database } = this.parts;
    await this.#inTurn(grpID, () => Promise.all([database.deleteGroup(grpID), database.deleteAllMembers(grpID)]));
  }

  /** Stores what changed among the members, and the group with them. False when a part of the list did not arrive. */
  async #sync(grpID: string, group: KnownGroup): Promise<boolean> {
    const { database, root } = this.parts;
    const [stored] = await database.queryGroup(grpID);
    // With the group its members may have gone, while their version stayed.
    const oldVersion = stored ? await database.getVersion(grpID) : '';
    const { entries, version, isPartial } = await this.#fetchMembers({ grpID, oldVersion, rCY: group.rCY });
    // A group without its members would pass for a known one.
    if (isPartial && !entries.length) return false;
    for (const { state, mbUIDStr } of entries) {
      if (state === GONE && mbUIDStr !== root.userInfo.userId) await database.deleteMember(mbUIDStr, grpID);
    }
    const members = await this.#complete(
      entries.filter((member) => member.state !== GONE),
      group.siteID,
    );
    await this.#save(grpID, group, members);
    if (entries.length && version !== undefined) await database.setVersion(grpID, version);
    return !isPartial;
  }

  #fetchMembers(group: { grpID: string; oldVersion: string; rCY?: string }) {
    return fetchChanges(this.sns, 'IGroup/getGrpMemberList', group, ({ grpMemberList }) => grpMemberList);
  }

  /** Those of other sites than this one, as their own servers know them. */
  async #elsewhere(entries: readonly MemberEntry[], site: number | undefined): Promise<OtherUser[]> {
    const people = entries.filter(({ siteID }) => siteID !== site).map(({ mbUIDStr: id, siteID }) => ({ id, siteID }));
    return (await getOtherUserInfo(this.sns, people)).users;
  }

  /** Adds what other sites and the database know about the members. */
  async #complete(entries: MemberEntry[], groupSite: number | undefined) {
    const users = await this.#elsewhere(entries, groupSite);
    const found = new Map(users.map((user) => [String(user.userID), user]));
    const rows = await this.parts.database.queryUsersByIds(entries.map(({ mbUIDStr }) => mbUIDStr));
    const stored = new Map(rows.map((row) => [row.user_id, row]));
    return entries.map((member) => {
      const { mbUIDStr, imageURL, imageURLDownload } = member;
      const { ageGroupFlag = member.ageGroupFlag, nickName } = found.get(mbUIDStr) ?? {};
      const row = stored.get(mbUIDStr);
      const userNickname = row?.nick_name || nickName || member.userNickname || '';
      const picture =
        imageURL || imageURLDownload
          ? {}
          : { imageURL: getDefultUrl(mbUIDStr), imageURLDownload: getDefultUrl(mbUIDStr) };
      return {
        ...member,
        ...picture,
        mbUID: mbUIDStr,
        ageGroupFlag,
        userNickname,
        mbNickName: member.mbNickName || userNickname,
      };
    });
  }

  async #save(grpID: string, group: KnownGroup, userList: MemberEntry[]): Promise<void> {
    const { database } = this.parts;
    // Without the group's own data the stored ones stay.
    if (!group.grpID) return database.saveGroupMembers({ grpID, userList });
    await database.saveGroup({
      grpID,
      userID: group.grpManagerUID && String(group.grpManagerUID),
      grpName: group.grpName ?? '',
      grpTags: group.grpTags,
      grpImgUrl: group.image_url || GROUP_PICTURE,
      userList,
      siteID: group.siteID,
      nationalCode: group.rCY,
      groupFlag: group.setFlags ?? '',
      qrExpireTime: group.qrExpireTime,
      createTime: group.createTime,
      crossSite: group.crossSite,
      invitationNeedApproval: group.invitationNeedApproval,
      imageURLDownload: group.imageURLDownload ?? '',
      qrCode: group.qrCode ?? '',
      grpMbVersion: group.grpMbVersion,
      attributes: group.srvAttributes,
      groupState: group.grpMbVersion ? 0 : 1,
      saveToGroupMode: group.saveToGroupMode,
    } satisfies Whole<typeof GROUP> & { userList: MemberEntry[] });
  }
}
