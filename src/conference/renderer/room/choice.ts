import type { UserMediaInfo } from '@/platform/media/renderer/conference';

type Users = readonly UserMediaInfo[];

/** The order of the strip: this device, the host, who may be seen and is, who may be, everybody else. */
export function sequenceStrip(users: Users, own: string): UserMediaInfo[] {
  const placeOf = ({ mediaUid, role, mediaState, camera }: UserMediaInfo) => {
    if (mediaUid === own) return 0;
    if (role) return 1;
    if (!mediaState) return 4;
    return camera ? 2 : 3;
  };
  return users.toSorted((a, b) => placeOf(a) - placeOf(b));
}

/** The strip's page of this number, or the last one where there are fewer. */
export function cutPage<Entry>(strip: readonly Entry[], wanted: number, size: number): { page: number; pages: number; shown: readonly Entry[] } {
  const pages = Math.max(1, Math.ceil(strip.length / size));
  const page = Math.min(wanted, pages - 1);
  return { page, pages, shown: strip.slice(page * size, (page + 1) * size) };
}

/** Who is to be seen large, when nobody has chosen: for guests the host, for the host the first guest. */
export function chooseMain(strip: Users, shown: Users, own: string): UserMediaInfo | undefined {
  const self = strip.find(({ mediaUid }) => mediaUid === own);
  const host = strip.find(({ role }) => role === 1);
  if (!self || !shown.includes(self)) return host ?? self;
  if (strip.length === 1) return self;
  const next = shown[shown.indexOf(self) + 1];
  if (strip.length === 2 || (host === self && next)) return next;
  return host && shown.includes(host) ? host : next;
}
