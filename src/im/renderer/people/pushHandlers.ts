import { parseBigJson } from '@/common/bigJson';
import { getDefultUrl } from '@/common/defaultPicture';
import type { ContactItem } from '@/common/offers/im';
import { eventBus } from '@/framework/common/events';
import { scopedLogger } from '@/framework/common/logger';
import { i18n } from '@/langs';
import type { Id } from '../../common/databaseRecords';
import { CHAT_TYPE, MSG_CONTENT_TYPE, MSG_STATUS, SEND_MSG_STATUS } from '../../common/messageValues';
import type { SnsClient } from '../sns/client';
import type { PushNotify } from '../sns/push/parser';
import type { ContactSync } from './contactSync';
import { ACCEPTED, type FriendNotify } from './friendNotify';
import type { GroupSync } from './groups/groupSync';
import type { HeadInfoCache } from './headInfo';
import type { SocialParts } from './parts';

declare module '@/framework/common/events' {
  interface BusEvents {
    /** A notice of the push channel arrived. */
    receivedPushNotify: [push: PushNotify];
    /** Somebody has become a friend: an open search card turns into the friend's. */
    'change-search-modal': [friend: ContactItem];
  }
}

const log = scopedLogger('push/index', 'imsns');

interface Notices {
  BlackListNotify: { sUID: Id; rUID: Id; type: number };
  GroupInfoChangeNotify: { grpID: Id };
  UserInfoChangeNotify: { UID: Id };
}

export interface PushParts extends Pick<SocialParts, 'store' | 'root' | 'database'> {
  sns: SnsClient;
  contacts: ContactSync;
  groups: GroupSync;
  friendNotify: FriendNotify;
  headInfo: HeadInfoCache;
  /** Fetches the notices about groups. */
  getGrpNotifyList(): Promise<unknown>;
}

/** Fetches anew what the social network's notices say has changed. */
export class PushHandlers {
  readonly #handlers = new Map<string, (notice: never) => Promise<unknown>>([
    ['FriendInvatationNotify', () => this.parts.friendNotify.getFrdNotifyAsync()],
    ['BlackListNotify', (notice) => this.#block(notice)],
    ['GroupInvatationNotify', () => this.#invitedToGroup()],
    ['FriendListChangeNotify', () => this.#friendsChanged()],
    ['GroupListChangeNotify', () => this.#groupsChanged()],
    ['GroupInfoChangeNotify', (notice) => this.#groupChanged(notice)],
    ['UserInfoChangeNotify', (notice) => this.#userChanged(notice)],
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

  async #invitedToGroup(): Promise<void> {
    await this.parts.getGrpNotifyList();
    if (this.parts.store.newInviteFlag !== 'newTeams') await this.parts.friendNotify.getUnreadNum();
  }

  async #friendsChanged(): Promise<void> {
    const { contacts, database, store } = this.parts;
    const before = new Map(store.contactList.map(({ frdUID, remarkName }) => [frdUID, remarkName]));
    const added = await contacts.fetchNewFriends();
    const renamed = store.contactList.filter(
      ({ frdUID, remarkName }) => (before.get(frdUID) ?? remarkName) !== remarkName,
    );
    for (const { frdUID: userId, remarkName, nickName } of renamed) {
      const name = remarkName || nickName;
      await database.setMemberNicknameAll(name, userId);
      await store.changgeUserRemarkName({ userId, remarkName: name });
    }
    for (const friend of added) await this.#welcome(friend);
  }

  /** A new friend shows as a conversation with one unread message. */
  async #welcome(friend: ContactItem): Promise<void> {
    const { database, friendNotify, root, store } = this.parts;
    const userId = friend.frdUID;
    const name = friend.remarkName || friend.nickName;
    const now = Date.now();
    eventBus.emit('change-search-modal', friend);
    await database.setFriendNotify({ frdId: userId, type: ACCEPTED, newlyRecievedNotify: 1 });
    await friendNotify.getUnreadNum();

    const request = store.newFriendInviteList.find(({ frdId, type }) => frdId === userId && type !== ACCEPTED);
    if (request) {
      const text = i18n.t('IM_MODULE.OV_Contact_Added');
      store.updateNewFrdInviteListItem({ frdId: userId, isDisabled: true, text, type: ACCEPTED });
    }
    const greeting = request ? (request.note ?? '') : i18n.t('IM_MODULE.OV_Message_Invite_Note');
    await store.ConvListFromFriendList({
      userId,
      userName: name,
      image_url: friend.imageURL,
      msgId: '',
      lastMessage: greeting,
      lastMessageDate: now,
      msgUnreadNum: 1,
      chatType: CHAT_TYPE.SINGLE,
    });
    await database.insertMessage({
      senderId: userId,
      userId,
      msgId: '',
      chatType: CHAT_TYPE.SINGLE,
      msgContent: greeting,
      msgDate: now,
      msgStatus: MSG_STATUS.MESSAGE,
      sendMsgStatus: SEND_MSG_STATUS.NEW_FRIEND,
      msgContentType: MSG_CONTENT_TYPE.TEXT,
      msgSenderName: name,
      msgReceicerId: root.userInfo.userId,
      seq: 0,
    });
  }

  /** Invitations into teams that the user has joined meanwhile count as seen. */
  async #groupsChanged(): Promise<void> {
    const { database, friendNotify, groups, store } = this.parts;
    for (const grpID of await groups.fetchChangedTeams()) {
      const at = store.newGrpInviteNotifyList.findIndex(({ group_id }) => group_id === grpID);
      const notify = store.newGrpInviteNotifyList[at];
      if (!notify) return;
      await database.setGroupNotify({
        type: notify.type,
        newlyRecievedNotify: 1,
        grpID,
        userID: notify.user_id ?? '',
        changeUserId: '',
      });
      store.updateGrpInviteNotify(at);
      await friendNotify.getUnreadNum();
    }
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

  async #userChanged({ UID }: Notices['UserInfoChangeNotify']): Promise<void> {
    const { database, headInfo, root, sns, store } = this.parts;
    const userId = String(UID);
    const userInfoLocal = await database.queryUser(userId);
    const [known] = userInfoLocal;
    const country = this.#isMe(UID) ? root.userInfo.countryCode : known?.national_code;
    const place = country && country !== 'CN' ? { rCY: country } : {};
    const reply = await sns.ask('ISNS/getOtherUserInfo', { dstUserID: userId, srcType: 0, ...place });
    if (!reply?.otherUserInfo) return;
    const { nickName = '' } = reply.otherUserInfo;
    const imageURL = reply.otherUserInfo.imageURL || getDefultUrl(userId);
    const imageURLDownload = reply.otherUserInfo.imageURLDownload || getDefultUrl(userId);
    await database.setUserHead({ imageURL, imageURLDownload, nickName, userId });
    if (this.#isMe(UID)) {
      root.updateUserInfo({ ...root.userInfo, loginUserName: nickName, nickName, portraitIcon: imageURL });
    } else {
      store.updateContactBaseInfo({
        userID: userId,
        userAccount: known?.account ?? '',
        imageURL,
        imageURLDownload,
        nickName,
      });
      headInfo.addAndUpdateInStroe(userId, imageURL, known?.remark_name || nickName, 'userById');
    }
    await store.changeUserLoaclInfo({ userId, nickName, imageURL, userInfoLocal });
  }

  #isMe(userId: Id): boolean {
    return String(userId) === this.parts.root.userInfo.userId;
  }
}
