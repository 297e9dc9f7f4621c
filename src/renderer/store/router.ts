/*
 * Keeps one entry per preset router key in a reactive record, along with a loading flag; its
 * update methods log what they change.
 */
import { defineStore } from 'pinia';
import { reactive, ref } from 'vue';
import { ROUTER_LIST, type RouterEntry } from '@/common/preset';
import { scopedLogger } from '@/framework/renderer';

const logger = scopedLogger('renderer/store/modules/router');
const ROUTER_KEYS = Object.values(ROUTER_LIST).map(({ routerKey }) => routerKey);

/** The addresses that the server lists for the settings page. */
export const useRouterStore = defineStore('router', () => {
  // Every preset key starts with an empty object, so a field can be read before its entry has
  // arrived.
  const entries = reactive<Record<string, Partial<RouterEntry>>>(
    Object.fromEntries(ROUTER_KEYS.map((key) => [key, {}])),
  );
  const isLoading = ref(false);

  return {
    entries,
    isLoading,
    updateRouter(entry: RouterEntry) {
      entries[entry.routerKey] = entry;
      logger.info('updateRouter:', entry.routerKey, ', value:', entry);
    },
    clearRouter(routerKey?: string) {
      // Without a key, or with an empty one, all preset entries are emptied; otherwise just the
      // named one.
      for (const key of routerKey ? [routerKey] : ROUTER_KEYS) entries[key] = {};
      logger.info('clearRouter, routerKey:', routerKey, '.');
    },
    updateLoading(flag: boolean) {
      isLoading.value = flag;
      logger.info('updateLoading, value:', flag, '.');
    },
  };
});
