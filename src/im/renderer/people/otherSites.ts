import { scopedLogger } from '@/framework/common/logger';
import type { SnsClient } from '../sns/client';
import type { OtherUser } from '@/common/socialNetwork';

const log = scopedLogger('getContactList', 'imsns');

const BATCH = 10;
/** The sites in the order in which they are asked, each with a country that leads to its server. */
export const SITES = [
  [5, 'BR'],
  [7, 'DE'],
  [8, 'RU'],
  [1, 'CN'],
] as const;

export interface FoundOnSites {
  users: OtherUser[];
  /** Some server did not answer. */
  isPartial: boolean;
}

/** Looks users up on the servers of their own sites. */
export async function getOtherUserInfo(
  sns: SnsClient,
  people: { id: string; siteID?: number }[],
): Promise<FoundOnSites> {
  const found: FoundOnSites = { users: [], isPartial: false };
  for (const [site, rCY] of SITES) {
    const ids = people.filter(({ siteID }) => Number(siteID) === site).map(({ id }) => id);
    for (let at = 0; at < ids.length; at += BATCH) {
      const otherUserList = ids.slice(at, at + BATCH).map((dstUserID) => ({ dstUserID, srcType: 0, rCY }));
      const reply = await sns.ask('ISNS/getOtherUserInfo', { otherUserList });
      found.users.push(...(reply?.otherUserInfoList ?? []));
      found.isPartial ||= !reply;
    }
  }
  if (found.isPartial) log.error('get other site user fail');
  return found;
}
