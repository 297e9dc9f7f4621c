import type { Id } from '../../../common/databaseRecords';
import { timeOf, updateManagerToFirst } from '../names';

/** So many members stand for their group. */
const SHOWN = 4;

interface Member {
  user_id: string | null;
  join_time: string | null;
  nick_name: string | null;
}

/** Those who stand for a group without a name or a picture: the manager, then who joined first. */
export function firstMembers<M extends Member>(members: readonly M[], managerId: Id | null | undefined): M[] {
  const inOrder = members.toSorted(
    (a, b) => timeOf(a.join_time) - timeOf(b.join_time) || (a.nick_name ?? '').localeCompare(b.nick_name ?? ''),
  );
  return updateManagerToFirst(inOrder, managerId).slice(0, SHOWN);
}
