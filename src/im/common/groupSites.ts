/** Where a group's flags say whether it has members on a site. */
const FLAG_OF_SITE: Readonly<Record<number, number>> = { 1: 2, 7: 3, 5: 4, 8: 5 };
const FLAGS = 13;

const EUROPE = 7;

interface SitedGroup {
  site_id: number | null;
  group_flag: string | null;
}

/** Whether what a European writes in the group leaves the region. */
export const isGlobal = (ownSite: number | undefined, group: SitedGroup) => ownSite === EUROPE && hasOtherSites(group);

/** Whether members of other sites than its own are in the group. */
export function hasOtherSites({ site_id: site, group_flag: flags }: SitedGroup): boolean {
  const own = FLAG_OF_SITE[site ?? 0];
  if (!own || flags?.length !== FLAGS) return false;
  return Object.values(FLAG_OF_SITE).some((at) => (flags[at] === '1') !== (at === own));
}
