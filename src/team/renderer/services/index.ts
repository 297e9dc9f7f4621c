export { requestSyncTeam } from '../imsnsServices';
export { default as GroupServicePage } from './GroupServicePage.vue';
export { default as ServiceBubbleBar } from './ServiceBubbleBar.vue';
export { transTeamInfoList } from './teamServiceData';
export { default as TeamService } from './TeamService.vue';
