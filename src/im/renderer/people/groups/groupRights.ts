import { computed } from 'vue';
import { useRootStore } from '@/renderer/store/root';
import { GROUP_TYPE } from '../../../common/messageValues';
import { useImsnsStore } from '../../store';

const FLAGS = 13;

/** What the user may do in the open group. */
export function useGroupRights() {
  const store = useImsnsStore();
  const root = useRootStore();
  const isManager = computed(() => store.currentGrpManagerUID === root.userInfo.userId);
  /** The group's flags allow what has a "0" at its place; those of some groups allow everything. */
  const allows = (place: number) => {
    const flags = store.currentGroup.group_flag ?? '';
    return flags === '0' || flags === 'undefined' || (flags.length === FLAGS && flags[place] === '0');
  };
  return {
    isManager,
    mayAdd: computed(() => isManager.value || store.currentGroup.group_type === GROUP_TYPE.CHAT),
    mayRename: computed(() => isManager.value || (store.currentGroup.group_type !== GROUP_TYPE.TEAM && allows(6))),
    mayLeave: computed(() => !isManager.value || allows(9) || allows(11)),
  };
}
