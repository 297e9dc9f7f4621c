import type { ServedGroup, TeamServiceItem } from '@/common/offers/team';
import { useRootStore } from '@/renderer/store/root';
import { DISPLAY_AT, TeamServiceType } from '../../common/constants';
import { requestSyncTeam, requestTeamInfo, requestTeamServicesTodo } from '../imsnsServices';
import { useTeamStore } from '../store';

/** What is new in the group, for the bubbles. Where it can't be had, what was there last. */
export async function getServiceBubbles(group: ServedGroup): Promise<{ services: readonly TeamServiceItem[]; expiresIn?: number } | undefined> {
  const { bubbleData } = useTeamStore();
  const reply = await requestTeamServicesTodo(group);
  if (reply) bubbleData.keep(group.groupId, reply.services);
  const services = bubbleData.get(group.groupId);
  return reply ?? (services && { services });
}

/** The group's services at all their places; where they can't be had, those that were there last. */
export async function getTeamInfoList(group: ServedGroup): Promise<readonly TeamServiceItem[] | undefined> {
  const { teamInfolist } = useTeamStore();
  let services = await requestTeamInfo(group);
  // It has never got any: that failed when the group was made.
  if (services?.length === 0 && group.isadmin && group.isChatGroup && (await requestSyncTeam(group))) services = await requestTeamInfo(group);
  if (services) teamInfolist.keep(group.groupId, services);
  return teamInfolist.get(group.groupId);
}

/** Somebody of another site than the group's has no part in what the site's own people have. */
export const isDistant = ({ crossSite, siteId }: ServedGroup) => crossSite === 1 && siteId !== useRootStore().userInfo.siteId;

/** For the panel beside the chat's box, which refuses more than the settings do. */
export async function transTeamInfoList(group: ServedGroup): Promise<(TeamServiceItem & { isRefused: boolean })[]> {
  const services = (await getTeamInfoList(group)) ?? [];
  return services
    .filter(({ displayAt }) => displayAt === DISPLAY_AT.PLUS_PANEL)
    .map((item) => ({ ...item, isRefused: item.appId !== TeamServiceType.GROUP_PUBLIC && isDistant(group) }));
}
