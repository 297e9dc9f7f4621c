import { computed } from 'vue';
import type { ServedGroup } from '@/common/offers/team';
import { hasOtherSites } from '../../../common/groupSites';
import { GROUP_TYPE } from '../../../common/messageValues';
import { useImsnsStore } from '../../store';
import { useGroupRights } from './groupRights';

/** The open group, as its services need to know it. */
export function useServedGroup() {
  const store = useImsnsStore();
  const { isManager } = useGroupRights();
  return computed((): ServedGroup => {
    const { group_id: groupId, group_type: type, site_id: siteId } = store.currentGroup;
    return { groupId, siteId, crossSite: hasOtherSites(store.currentGroup) ? 1 : 0, isadmin: isManager.value, isChatGroup: type === GROUP_TYPE.CHAT };
  });
}
