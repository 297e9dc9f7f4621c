import { ACCOUNT } from '@/framework/common/account';
import { injector } from '@/framework/renderer';
import { i18n } from '@/langs';
import type { Person } from '@/ui/person';
import type { ClassMember } from '../../server/api/classes';

export const memberPerson = ({ userId, mbNickName, userNickname, imageURL }: ClassMember): Person => ({
  id: userId,
  name: mbNickName || userNickname || i18n.t('KVT_Liveportal_No_NickName'),
  picture: imageURL,
});

export const isSelf = ({ userId }: ClassMember) => userId === injector.get(ACCOUNT)!.getAccountInfo().userInfo.userId;

/** Each person once. */
export function distinct(members: readonly ClassMember[]): ClassMember[] {
  return [...new Map(members.toReversed().map((member) => [member.userId, member])).values()].reverse();
}
