/*
 * Keeps edited group notices that the service hasn't accepted yet. While the map holds one, there
 * is unsaved work; on leaving, all are sent side by side, and if one fails the person decides
 * whether to lose what is left.
 */
import { shallowReactive } from 'vue';
import type { ServedGroup } from '@/common/offers/team';
import { i18n } from '@/langs';
import { useUnsavedWork } from '@/renderer/unsavedWork';
import { ask } from '@/ui/ask';
import { showLoadingMask } from '@/ui/loadingMask';
import { requestUpdateGroupTodo } from '../imsnsServices';

interface ChangedNotice {
  group: ServedGroup;
  id: string;
  content: string;
}

/** Groups' notices as the person has changed them, by group, until the service has them. Before the person goes they are saved. */
export function changedNotices() {
  // Being shallow, it notices a new object under a key but no change inside one.
  const byGroup = shallowReactive(new Map<string, ChangedNotice>());

  async function save([groupId, notice]: [string, ChangedNotice]): Promise<boolean> {
    const { group, id, content } = notice;
    const isSaved = (await requestUpdateGroupTodo(group, id, content)) === 'done';
    // Text changed while the request ran is another object under the same key, and it must stay.
    if (isSaved && byGroup.get(groupId) === notice) byGroup.delete(groupId);
    return isSaved;
  }

  async function mayGo(): Promise<boolean> {
    const endWaiting = showLoadingMask();
    const saved = await Promise.all([...byGroup].map(save)).finally(endWaiting);
    if (saved.every(Boolean)) return true;
    const isGivenUp = await ask({ text: i18n.t('OV_group_notice_discard') });
    if (isGivenUp) byGroup.clear();
    return isGivenUp;
  }

  useUnsavedWork(() => byGroup.size > 0, mayGo);
  return byGroup;
}
