import type { Session } from '../session';
import type { SocialLists } from '../store/social';

/**
 * Whether the user may exchange messages with somebody: a friend, or a member of one of the user's teams. Nothing while
 * somebody unknown can't be looked up.
 */
export async function isFriendOrTeammate(
  { userId: ownId, social: { contacts, groups } }: Pick<Session, 'userId' | 'social'>,
  lists: Pick<SocialLists, 'isFriendOrTeammate'>,
  userId: string,
): Promise<boolean | undefined> {
  // The stored ones are known before the server has answered.
  if (userId === ownId || lists.isFriendOrTeammate(userId)) return true;
  await contacts.waittingFetchContact();
  if (lists.isFriendOrTeammate(userId)) return true;
  if (!(await contacts.syncContacts())) return undefined;
  await groups.handleUpdateTeamMemberId();
  return lists.isFriendOrTeammate(userId);
}
