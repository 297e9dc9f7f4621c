import { defineStore } from 'pinia';
import { ref, shallowReactive, shallowRef } from 'vue';
import type { TeamServiceItem } from '@/common/offers/team';
import { changedNotices } from './services/changedNotices';

/** So many groups' copies are kept. */
const MOST_COPIES = 200;

/** The newest copies by group: what a person finds without a network. */
function copies() {
  const byGroup = shallowReactive(new Map<string, readonly TeamServiceItem[]>());
  return {
    get: (groupId: string) => byGroup.get(groupId),
    keep(groupId: string, services: readonly TeamServiceItem[]): void {
      byGroup.delete(groupId);
      byGroup.set(groupId, services);
      if (byGroup.size > MOST_COPIES) byGroup.delete(byGroup.keys().next().value!);
    },
    clear: () => byGroup.clear(),
  };
}

/** What the team space knows while somebody is signed in. */
export const useTeamStore = defineStore('teamservices', () => {
  const csrfToken = ref('');
  /** For which the tutor makes classes. */
  const organizationInfo = shallowRef<readonly { orgId: string; orgName: string }[]>([]);
  const teamInfolist = copies();
  const bubbleData = copies();
  const unsavedNotices = changedNotices();
  return {
    csrfToken,
    organizationInfo,
    teamInfolist,
    bubbleData,
    unsavedNotices,
    /** The next person finds nothing of this one. */
    forget(): void {
      csrfToken.value = '';
      organizationInfo.value = [];
      teamInfolist.clear();
      bubbleData.clear();
      unsavedNotices.clear();
    },
  };
});
