import type { ContactItem } from '@/common/offers/im';
import { eventBus } from '@/framework/common/events';
import { i18n } from '@/langs';
import { CHAT_TYPE, MSG_CONTENT_TYPE, MSG_STATUS, SEND_MSG_STATUS } from '../../common/messageValues';
import type { ContactSync } from './contactSync';
import { ACCEPTED, RECEIVED, type FriendNotify } from './friendNotify';
import type { FriendSettings } from './friendSettings';
import type { SocialParts } from './parts';

declare module '@/framework/common/events' {
  interface BusEvents {
    /** Somebody has become a friend: an open search card turns into the friend's. */
    'change-search-modal': [friend: ContactItem];
  }
}

/** What a changed friend list means for the rest of messaging. */
export class NewFriends {
  constructor(
    private readonly parts: Pick<SocialParts, 'store' | 'root' | 'database'>,
    private readonly contacts: ContactSync,
    private readonly friendNotify: FriendNotify,
    private readonly friendSettings: FriendSettings,
  ) {}

  /** Fetches the list anew; each new friend gets a conversation. */
  async fetch(): Promise<void> {
    const added = await this.showNames(() => this.contacts.fetchNewFriends());
    for (const friend of added) await this.#welcome(friend);
  }

  /** Whoever is called otherwise once the list is fetched is called so everywhere. */
  async showNames<T>(fetchList: () => Promise<T>): Promise<T> {
    const { database, store } = this.parts;
    const before = new Map(store.contactList.map((friend) => [friend.frdUID, friend]));
    const fetched = await fetchList();
    for (const { frdUID: userId, remarkName, nickName } of store.contactList) {
      const former = before.get(userId);
      const name = remarkName || nickName;
      if (!former || (former.remarkName || former.nickName) === name) continue;
      if (former.remarkName) await database.restoreMemberNickname(nickName, userId, former.remarkName);
      await store.changgeUserRemarkName({ userId, remarkName: name });
    }
    return fetched;
  }

  /** The server says that somebody is a friend whom the user takes for none. */
  async correct(userId: string): Promise<void> {
    await this.parts.database.setFriendship({ uid: userId, isFriend: 0, relation: 0 });
    await this.fetch();
    await this.contacts.showStored();
  }

  /** A new friend shows as a conversation with one unread message. */
  async #welcome(friend: ContactItem): Promise<void> {
    const { database, root, store } = this.parts;
    const userId = friend.frdUID;
    const now = Date.now();
    const msgId = crypto.randomUUID();
    eventBus.emit('change-search-modal', friend);
    await database.setFriendNotify({ frdId: userId, type: ACCEPTED, newlyRecievedNotify: 1 });
    await this.friendNotify.getUnreadNum();

    // The friend's own words, where the friend has asked.
    const request = store.newFriendInviteList.find(({ frdId }) => frdId === userId);
    const greeting =
      (request?.notifiedSide === RECEIVED && request.note) || i18n.t('IM_MODULE.OV_Message_Invite_Note');
    store.updateNewFrdInviteListItem({ frdId: userId, type: ACCEPTED });
    // The user may have given them another one meanwhile.
    const name = store.nameOf(userId);
    await store.ConvListFromFriendList({
      userId,
      userName: name,
      image_url: friend.imageURL,
      msgId,
      lastMessage: greeting,
      lastMessageDate: now,
      msgUnreadNum: 1,
      chatType: CHAT_TYPE.SINGLE,
    });
    await database.insertMessage({
      senderId: userId,
      userId,
      msgId,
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
    if (friend.remarkName) await this.friendSettings.tellName(userId);
  }
}
