import type { Router } from 'vue-router';
import { CHAT_TYPE } from '../../common/messageValues';
import { chatRoute } from '../routes';
import type { ImsnsStore } from '../store';

/** Somebody as the contact card shows them. */
export interface PersonProfile {
  userId: string;
  nickName: string;
  remarkName: string;
  picture: string;
  /** What the person signs in with, as far as others may know it. */
  accountName?: string;
  nationalCode?: string;
  siteId?: number;
}

/** Opens the chat with a person, who gets a conversation where there is none yet. */
export async function openChatWith(person: PersonProfile, store: ImsnsStore, router: Router): Promise<void> {
  const listed = store.ConvListFromFriendList({
    userId: person.userId,
    userName: person.remarkName || person.nickName,
    image_url: person.picture,
    msgId: '',
    lastMessage: '',
    lastMessageDate: Date.now(),
    msgUnreadNum: 0,
    chatType: CHAT_TYPE.SINGLE,
  });
  // At once: whoever begins to type means this chat.
  await Promise.all([listed, router.push(chatRoute({ chatType: CHAT_TYPE.SINGLE, userId: person.userId }))]);
}
