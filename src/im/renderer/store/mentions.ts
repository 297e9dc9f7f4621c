import { shallowReactive } from 'vue';
import type { Session } from '../session';

/** Groups in which somebody mentioned the user, who hasn't looked yet. */
export function mentions(session: () => Session) {
  const atArr = shallowReactive(new Set<string>());
  return {
    atArr,
    async insertAtArr(groupId: string): Promise<void> {
      atArr.add(groupId);
      await session().database.setVersion(`at_${groupId}`, 1);
    },
    async deleteAtArr(groupId: string): Promise<void> {
      if (atArr.delete(groupId)) await session().database.setVersion(`at_${groupId}`, 0);
    },
    async restoreMentions(): Promise<void> {
      for (const { group_id } of await session().database.queryMentioningGroups()) atArr.add(group_id);
    },
  };
}
