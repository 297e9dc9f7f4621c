import { parseBigJson } from '@/common/bigJson';
import { eventBus } from '@/framework/common/events';
import { scopedLogger } from '@/framework/common/logger';
import type { Id } from '../../common/databaseRecords';
import type { SnsClient } from '../sns/client';
import type { PushNotify } from '../sns/push/parser';
import type { FriendNotifySync } from './friendNotifySync';
import type { GroupNotifySync } from './groups/groupNotifySync';
import type { GroupRequests } from './groups/groupRequests';
import type { GroupSync } from './groups/groupSync';
import type { NewFriends } from './newFriends';
import type { SocialParts } from './parts';
import type { UserProfiles } from './userProfiles';

declare module '@/framework/common/events' {
  interface BusEvents {
    /** A notice of the push channel arrived. */
    receivedPushNotify: [push: PushNotify];
  }
}

const log = scopedLogger('push/index', 'imsns');

interface Notices {
  BlackListNotify: { sUID: Id; rUID: Id; type: number };
  GroupInfoChangeNotify: { grpID: Id };
  UserInfoChangeNotify: { UID: Id };
}

export interface PushParts extends Pick<SocialParts, 'root' | 'database'> {
  sns: SnsClient;
  groups: GroupSync;
  newFriends: NewFriends;
  friendNotifySync: FriendNotifySync;
  userProfiles: UserProfiles;
  groupNotifySync: GroupNotifySync;
  groupRequests: GroupRequests;
}

/** Fetches anew what the social network's notices say has changed. */
export class PushHandlers {
  readonly #handlers = new Map<string, (notice: never) => Promise<unknown>>([
    ['FriendInvatationNotify', () => this.parts.friendNotifySync.getFrdNotifyAsync()],
    ['BlackListNotify', (notice) => this.#block(notice)],
    ['GroupInvatationNotify', () => this.parts.groupNotifySync.getGrpNotifyList()],
    ['FriendListChangeNotify', () => this.parts.newFriends.fetch()],
    ['GroupListChangeNotify', () => this.#groupsChanged()],
    ['GroupInfoChangeNotify', (notice) => this.#groupChanged(notice)],
    ['UserInfoChangeNotify', ({ UID }: Notices['UserInfoChangeNotify']) => this.parts.userProfiles.refresh(String(UID))],
  ]);

  constructor(private readonly parts: PushParts) {}

  receive({ params }: PushNotify): void {
    try {
      if (!params?.msgContent) throw new Error('There is no msgContent');
      this.matchNotifyType(parseBigJson(params.msgContent));
    } catch (error) {
      log.error('Incorrect Push Message Format', (error as Error).name);
    }
  }

  /** Starts the handlers of all notices in the record; one that fails concerns no other. False for anything but a record. */
  matchNotifyType(notices: unknown): boolean {
    if (Object.prototype.toString.call(notices) !== '[object Object]') return false;
    for (const [name, notice] of Object.entries(notices as object)) {
      log.info('+++IM SNS handlePush+++', name);
      this.#handlers
        .get(name)?.(notice as never)
        .catch((error: unknown) => log.error(`${name} failed:`, error));
    }
    return true;
  }

  /** Another device of the user has blocked somebody, or the other way round. */
  async #block({ sUID, rUID, type }: Notices['BlackListNotify']): Promise<void> {
    const { database, sns } = this.parts;
    if (!this.#isMe(sUID)) return;
    const isBlocked = Number(type) === 0;
    const operation = isBlocked ? 'IFriend/addBlackList' : 'IFriend/delBlackList';
    const userId = String(rUID);
    if (await sns.ask(operation, { blkUID: userId })) {
      await database.setBlackListState({ userId, blackListState: isBlocked ? 1 : 0 });
    }
  }

  async #groupsChanged(): Promise<void> {
    eventBus.emit('groups-changed');
    const { groupRequests, groups } = this.parts;
    await groupRequests.joined(await groups.fetchChangedTeams());
  }

  async #groupChanged({ grpID }: Notices['GroupInfoChangeNotify']): Promise<void> {
    const reply = await this.parts.sns.ask('IGroup/getGroupInfo', { grpID: String(grpID) });
    if (!reply?.groupInfo) return;
    const {
      createTime,
      crossSite,
      grpManagerUID,
      grpMbVersion,
      grpTags,
      invitationNeedApproval,
      qrCode,
      qrExpireTime,
      srvAttributes,
      siteID,
      rCY,
    } = reply.groupInfo;
    await this.parts.database.setGroupInfoRow({
      grpID: String(grpID),
      createTime,
      crossSite,
      grpManagerUID,
      grpMbVersion,
      grpTags,
      invitationNeedApproval,
      qrCode,
      qrExpireTime,
      srvAttributes,
      siteID,
      rCY,
    });
  }

  #isMe(userId: Id): boolean {
    return String(userId) === this.parts.root.userInfo.userId;
  }
}
