/*
 * Hands messaging what it shows for groups, in the main window and in no other, and ties team data
 * to the event bus. Components and functions sit behind dynamic imports, so registering them loads
 * nothing yet. Bubble refreshes leave as events on the bus, while a logout that arrives there
 * empties the team store.
 */
import { defineAsyncComponent } from 'vue';
import { BUBBLE_REFRESH, CREATE_GROUP, GROUP_SERVICE_LIST } from '@/common/offers/team';
import { WINDOW_KIND } from '@/framework/common/windows';
import { runtime } from '@/platform/runtime/renderer';
import type { FeatureEntry } from '@/renderer/registry';

declare module '@/framework/common/events' {
  interface BusEvents {
    /** Something is new among the group's services. */
    'refresh-bubble-bar': [groupId: string | undefined];
  }
}

/** Teams, and the services beside a group's chat, are shown by messaging. */
const installTeamModule: FeatureEntry = ({ eventBus, injector }) => {
  if (runtime.kind !== WINDOW_KIND.MAIN) return;
  // The module is loaded once, so the five entries that call this share one instance.
  const services = () => import('./services');
  injector.register(GROUP_SERVICE_LIST, {
    ServiceBubbleBar: defineAsyncComponent(async () => (await services()).ServiceBubbleBar),
    TeamService: defineAsyncComponent(async () => (await services()).TeamService),
    groupServicePage: defineAsyncComponent(async () => (await services()).GroupServicePage),
    transTeamInfoList: async (group) => (await services()).transTeamInfoList(group),
    transSyncTeam: async (group) => (await services()).requestSyncTeam(group),
  });
  injector.register(CREATE_GROUP, defineAsyncComponent(() => import('./create/CreateGroupDialog.vue')));
  injector.register(BUBBLE_REFRESH, { bubbleRefresh: ({ groupId }) => void eventBus.emit('refresh-bubble-bar', groupId) });
  // This drops notices not yet saved as well, and asks nobody.
  eventBus.on('orvane-logout', () => void import('./store').then(({ useTeamStore }) => useTeamStore().forget()));
};

export default installTeamModule;
