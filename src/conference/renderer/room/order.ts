import type { UserMediaInfo } from '@/platform/media/renderer/conference';

/**
 * The order in which people are listed: this device, the person's other devices, the host with all devices, then everybody
 * else with theirs, in the order of joining.
 */
export function sequenceAttendees(
  users: readonly UserMediaInfo[],
  own: Pick<UserMediaInfo, 'userId' | 'deviceId'>,
): UserMediaInfo[] {
  const host = users.find(({ role }) => role === 1);
  const people = [own.userId, host?.userId, ...users.map(({ userId }) => userId)];
  const isFirst = (user: UserMediaInfo) => (user.userId === own.userId ? user.deviceId === own.deviceId : user === host);
  const placeOf = (user: UserMediaInfo) => 2 * people.indexOf(user.userId) + (isFirst(user) ? 0 : 1);
  return users.toSorted((a, b) => placeOf(a) - placeOf(b));
}
