import { defineStore } from 'pinia';
import { computed, ref, shallowRef } from 'vue';
import type { TeamServiceItem } from '@/common/offers/team';

/** From where a service was opened. Only the group's settings lie behind its first page. */
export type ServiceOrigin = 'groupManage' | 'bubbleBar' | 'chatInput';

/** The service in the drawer beside a group's chat, and where the person is on its pages. */
export const useServiceRoute = defineStore('grpServeRoute', () => {
  const item = shallowRef<TeamServiceItem>();
  const from = ref<ServiceOrigin>('groupManage');
  /** The addresses through which the person has come, the shown one last. */
  const routeSet = shallowRef<readonly string[]>([]);
  const pageTitle = ref('');
  const homePageUrl = ref('');

  return {
    item,
    homePageUrl,
    title: computed(() => pageTitle.value || item.value?.name || ''),
    hasStepsBack: computed(() => routeSet.value.length > 1),
    hasBack: computed(() => routeSet.value.length > 1 || from.value === 'groupManage'),
    isAtHome: computed(() => {
      const [, name, query = ''] = /#\/(\w+)\??(.*)$/.exec(routeSet.value.at(-1) ?? '') ?? [];
      return name === 'list' && !new URLSearchParams(query).get('contentKey');
    }),

    open(service: TeamServiceItem, origin: ServiceOrigin): void {
      item.value = service;
      from.value = origin;
      routeSet.value = [];
      pageTitle.value = homePageUrl.value = '';
    },

    /** The service's page has gone to an address, on or back. */
    moved(title: string, address: string): void {
      pageTitle.value = title;
      const before = routeSet.value;
      if (before.at(-1) === address) return;
      routeSet.value = before.at(-2) === address ? before.slice(0, -1) : [...before, address];
    },
  };
});
