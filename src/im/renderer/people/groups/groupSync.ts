import type { GroupListItem } from '@/common/offers/im';
import { serial } from '@/common/serial';
import { eventBus } from '@/framework/common/events';
import { scopedLogger } from '@/framework/common/logger';
import { GONE, GROUP_TYPE } from '../../../common/messageValues';
import type { SnsClient } from '../../sns/client';
import type { GroupEntry } from '@/common/socialNetwork';
import { fetchChanges } from '../../sns/pages';
import { GROUP_PICTURE } from '../headInfo';
import type { SocialParts } from '../parts';
import type { GroupService } from './groupService';
import type { MemberSync, Taken } from './memberSync';

const log = scopedLogger('getContactList', 'imsns');

const SAVED = 1;

type GroupRows = Awaited<ReturnType<SocialParts['database']['queryGroupList']>>;

/** Keeps the stored groups and the store's group list in step with the social network. */
export class GroupSync {
  readonly #inTurn = serial();

  constructor(
    private readonly sns: SnsClient,
    private readonly parts: Pick<SocialParts, 'store' | 'root' | 'database'>,
    private readonly members: MemberSync,
    private readonly groupService: GroupService,
  ) {}

  /** The groups after a synchronisation; the known ones where the server can't be asked. */
  async getUserGrpList(): Promise<readonly GroupListItem[]> {
    await this.fetchChangedTeams();
    return this.parts.store.groupList;
  }

  /** Brings the groups in step and gives the ids of those teams and classes that have changed. */
  async fetchChangedTeams(): Promise<string[]> {
    try {
      return await this.#inTurn(() => this.#sync());
    } catch (error) {
      log.error('The groups could not be fetched:', error);
      return [];
    }
  }

  /** Fills the store's list from the database. */
  async showStored(): Promise<void> {
    const { database, store } = this.parts;
    const rows = await database.queryGroupList();
    const listed = rows.filter(
      ({ group_type, save_to_group_mode, group_state }) =>
        (group_type !== GROUP_TYPE.CHAT || save_to_group_mode === SAVED) && group_state === 0,
    );
    const items = await Promise.all(
      listed.map(async (row): Promise<GroupListItem> => {
        const { group_image_url: picture } = row;
        return {
          grpID: row.group_id!,
          grpName: row.group_name || (await this.groupService.getGroupName(row.group_id!)),
          grpTags: row.group_type ?? GROUP_TYPE.CHAT,
          imageURL: picture && picture !== 'undefined' ? picture : `./${GROUP_PICTURE}`,
          createTime: row.create_time ?? '',
          srvAttributes: row.srv_attributes ?? '',
          state: 0,
          isFromMyTeam: true,
          grpManagerUID: row.manager_id ?? '',
          saveToGroupMode: row.save_to_group_mode ?? 0,
        };
      }),
    );
    await this.handleUpdateTeamMemberId(rows);
    store.setGroupList(items);
  }

  /** The groups were fetched anew: those among the contacts are listed with their members. */
  async membersChanged(groupIds: ReadonlySet<string>): Promise<void> {
    if (!this.parts.store.groupList.some(({ grpID }) => groupIds.has(grpID))) return;
    eventBus.emit('groups-changed');
    await this.showStored();
  }

  /** Tells the store who shares a team with the user. */
  async handleUpdateTeamMemberId(groups?: GroupRows): Promise<void> {
    const { database, root, store } = this.parts;
    const teams = (groups ?? (await database.queryGroupList())).filter(
      ({ group_type, group_state }) => group_type === GROUP_TYPE.TEAM && group_state === 0,
    );
    const members = await Promise.all(teams.map(({ group_id }) => database.queryMembersWithGroup(group_id!)));
    const ids = new Set(members.flat().map(({ user_id }) => user_id!));
    ids.delete(root.userInfo.userId ?? '');
    store.updateTeamMemberIds([...ids]);
  }

  async #sync(): Promise<string[]> {
    const { database, store } = this.parts;
    const { entries, version } = await fetchChanges(
      this.sns,
      'IGroup/GetUserGrpList',
      { oldVersion: await database.getVersion('group_version') },
      ({ userGroupList }) => userGroupList,
    );
    const left = new Set<string>();
    const teams: string[] = [];
    let hasChanged = !store.groupList.length;
    let isComplete = true;
    for (const entry of entries) {
      const grpID = String(entry.grpID);
      if (entry.state === GONE) {
        await this.members.leaveGroup(grpID);
        if (store.currentGroup.group_id === grpID) store.updateCurrentGrpState(GONE);
        left.add(grpID);
      } else {
        const taken = await this.#take(grpID, entry);
        isComplete &&= taken !== 'unanswered';
        hasChanged ||= taken === 'stored';
        if (taken === 'stored' && entry.grpTags !== GROUP_TYPE.CHAT) teams.push(grpID);
      }
    }
    if (left.size) store.setGroupList(store.groupList.filter(({ grpID }) => !left.has(grpID)));
    if (hasChanged) await this.showStored();
    if (isComplete && version !== undefined) await database.setVersion('group_version', version);
    return teams;
  }

  /** Stores a group that is new or a team. Of the chat groups only those that the user saved belong to the contacts. */
  async #take(grpID: string, { grpTags, setFlags = '' }: GroupEntry): Promise<Taken> {
    const { database } = this.parts;
    const saveToGroupMode = setFlags.length === 4 ? Number(setFlags[3]) : 0;
    if (grpTags === GROUP_TYPE.CHAT) {
      const [stored] = await database.queryGroup(grpID);
      if (stored) {
        if (setFlags.length === 4 && saveToGroupMode !== stored.save_to_group_mode) {
          await database.setSaveToGroupMode(grpID, saveToGroupMode);
        }
        return 'stored';
      }
      if (saveToGroupMode !== SAVED) return 'ignored';
    }
    return this.members.syncGroup(grpID, { saveToGroupMode });
  }
}
