import { expect, test } from 'vitest';
import type { UserMediaInfo } from '@/platform/media/renderer/conference';
import { sequenceAttendees } from './order';

/** "eve-pc": somebody's device; "eve-pc!": the host's. */
const users = (names: string) =>
  names.split(' ').map((name) => {
    const [userId, deviceId] = name.replace('!', '').split('-');
    return { userId, deviceId, role: name.endsWith('!') ? 1 : 0 } as UserMediaInfo;
  });

test.each([
  ['this device, the own other ones, the host', 'ann-pc eve-pad eve-pc! me-pad bob-pc me-pc', 'me-pc me-pad eve-pc eve-pad ann-pc bob-pc'],
  ['the own other device is host', 'ann-pc me-pad! bob-pc me-tv me-pc', 'me-pc me-pad me-tv ann-pc bob-pc'],
  ['this device is host', 'ann-pc bob-pc ann-pad me-pc!', 'me-pc ann-pc ann-pad bob-pc'],
  ['there is no host', 'bob-pc ann-pc me-pc bob-pad bob-tv', 'me-pc bob-pc bob-pad bob-tv ann-pc'],
])('people are listed in order when %s', (_when, joined, listed) => {
  const order = sequenceAttendees(users(joined), { userId: 'me', deviceId: 'pc' });
  expect(order.map(({ userId, deviceId }) => `${userId}-${deviceId}`).join(' ')).toBe(listed);
});
