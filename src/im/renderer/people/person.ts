import type { ContactItem } from '@/common/offers/im';
import type { Person } from '@/ui/person';
import type { FriendNotifyRecord, GroupMemberRecord } from '../records';
import { isNoNickName } from './names';
import type { PersonProfile } from './openChatWith';

/* Messaging's records of somebody, each as a view shows it. */

export const contactProfile = ({ frdUID, nickName, remarkName, imageURL, siteId, nationalCode }: ContactItem): PersonProfile => ({
  userId: frdUID,
  nickName,
  remarkName,
  picture: imageURL,
  siteId,
  nationalCode,
});

export const memberPerson = ({ user_id, nick_name, image_url }: GroupMemberRecord): Person => ({
  id: user_id,
  name: isNoNickName(nick_name),
  picture: image_url ?? '',
});

export const profilePerson = ({ userId, remarkName, nickName, picture }: PersonProfile): Person => ({
  id: userId,
  name: isNoNickName(remarkName || nickName),
  picture,
});

export const requestPerson = ({ frdId, remarkName, nickName, imageUrl }: FriendNotifyRecord): Person => ({
  id: frdId,
  name: isNoNickName(remarkName || nickName),
  picture: imageUrl,
});
