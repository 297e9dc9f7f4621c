import { parseBigJson } from '@/common/bigJson';
import { eventBus } from '@/framework/common/events';
import { scopedLogger } from '@/framework/common/logger';
import type { Id } from '../../common/databaseRecords';
import { quietly, SignedOut } from '../database';
import type { SnsClient } from '../sns/client';
import type { PushNotify } from '../sns/push/parser';
import { UntilDone } from '../untilDone';
import type { FriendNotifySync } from './friendNotifySync';
import type { RequestSync } from './groups/requests/requestSync';
import type { RequestActions } from './groups/requests/requestActions';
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

type Notice = [name: string, content: unknown];

/** Two notices about the same are one. */
function keyOf([name, content]: Notice): string {
  const { UID, grpID, rUID } = Object(content) as Record<string, unknown>;
  return [name, UID ?? grpID ?? rUID].join(' ');
}

export interface PushParts extends Pick<SocialParts, 'root' | 'database'> {
  sns: SnsClient;
  groups: GroupSync;
  newFriends: NewFriends;
  friendNotifySync: FriendNotifySync;
  userProfiles: UserProfiles;
  groupNotifySync: RequestSync;
  requestActions: RequestActions;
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

  /** Those that the server hasn't answered. */
  readonly #notices: UntilDone<Notice>;

  constructor(private readonly parts: PushParts) {
    this.#notices = new UntilDone('push_notices', parts.database, keyOf, (notice) => this.#deal(notice));
  }

  /** For whom the lists didn't all come at the start: as if the server said that all of them have changed. */
  fetchEverything(): void {
    this.matchNotifyType({ FriendListChangeNotify: {}, FriendInvatationNotify: {}, GroupListChangeNotify: {}, GroupInvatationNotify: {} });
  }

  /** Goes on with what the last session has left. */
  resume(): Promise<void> {
    return this.#notices.resume();
  }

  end(): void {
    this.#notices.end();
  }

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
      if (this.#handlers.has(name)) void quietly(this.#notices.do([name, notice]));
    }
    return true;
  }

  /** False when the server left something unanswered. */
  #deal([name, notice]: Notice): Promise<boolean> {
    const { sns } = this.parts;
    return sns.isAnswering(async () => {
      try {
        await sns.inBackground(async () => this.#handlers.get(name)?.(notice as never));
      } catch (error) {
        if (error instanceof SignedOut) throw error;
        log.error(`${name} failed:`, error);
      }
    });
  }

  /**
   * Another device of the user has blocked somebody, or the other way round. The server has done it: asked for it again, it might
   * undo what was pressed since.
   */
  async #block({ sUID, rUID, type }: Notices['BlackListNotify']): Promise<void> {
    const blackListState = Number(type) === 0 ? 1 : 0;
    if (this.#isMe(sUID)) await this.parts.database.setBlackListState({ userId: String(rUID), blackListState });
  }

  async #groupsChanged(): Promise<void> {
    eventBus.emit('groups-changed');
    const { groups, requestActions } = this.parts;
    await requestActions.joined(await groups.fetchChangedTeams());
  }

  async #groupChanged({ grpID }: Notices['GroupInfoChangeNotify']): Promise<void> {
    const { database, sns } = this.parts;
    const reply = await sns.ask('IGroup/getGroupInfo', { grpID: String(grpID) });
    if (reply?.groupInfo) await database.setGroupInfoRow({ ...reply.groupInfo, grpID: String(grpID) });
  }

  #isMe(userId: Id): boolean {
    return String(userId) === this.parts.root.userInfo.userId;
  }
}
