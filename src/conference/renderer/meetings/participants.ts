import type { ContactItem } from '@/common/offers/im';
import type { ConfParticipant } from '@/platform/media/renderer/conference';
import type { Person } from '@/ui/person';
import { getConfSiteId, normalizeNickname } from '../util';

/** The people of a meeting as pages show them: friends by the name that the person has given them. */
export function peopleOf(participants: readonly ConfParticipant[], contacts: readonly ContactItem[]): Person[] {
  const remarks = new Map(contacts.map(({ frdUID, remarkName }) => [frdUID, remarkName]));
  return participants.map(({ userId, nickname, extensions }) => ({
    id: userId,
    name: remarks.get(userId) || normalizeNickname({ nickname, userId }),
    picture: extensions.head_imd ?? '',
  }));
}

export const participantOf = ({ frdUID, nickName, imageURL, siteId }: ContactItem): ConfParticipant => ({
  userId: frdUID,
  siteId: String(siteId ?? getConfSiteId()),
  nickname: nickName,
  extensions: { head_imd: imageURL, username: nickName },
});
