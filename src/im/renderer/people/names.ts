import { i18n } from '@/langs';
import type { Id } from '../../common/databaseRecords';

export function isNoNickName(name: string | null | undefined): string {
  return name || i18n.t('IM_MODULE.OV_No_NickName');
}

interface MemberNames {
  remark_name: string | null;
  user_group_nickname: string | null;
  nick_name: string | null;
}

/** What a member of a group is called here: by the user's own name for them, or else as they call themselves there. */
export const memberName = ({ remark_name, ...own }: MemberNames): string => remark_name || ownMemberName(own);

/** What everybody else in the group reads. */
export const ownMemberName = ({ user_group_nickname, nick_name }: Omit<MemberNames, 'remark_name'>): string =>
  user_group_nickname || nick_name || '';

/** Moves the manager to the front of the list, in place. */
export function updateManagerToFirst<M extends { user_id: string | null }>(
  members: M[],
  managerId: Id | null | undefined,
): M[] {
  const at = managerId ? members.findIndex(({ user_id }) => user_id === String(managerId)) : -1;
  if (at > 0) members.unshift(...members.splice(at, 1));
  return members;
}

/** Milliseconds since 1970 of a time that a server wrote as such a number or as a date; NaN for anything else. */
export function timeOf(time: string | number | null | undefined): number {
  return /^\d+$/.test(String(time)) ? Number(time) : Date.parse(String(time));
}

/** Milliseconds after which nobody can say yes to a request any more. */
const REQUEST_LIFE = 604_800_000;

export const isOld = (time: string | number | null | undefined): boolean => Date.now() - timeOf(time) > REQUEST_LIFE;
