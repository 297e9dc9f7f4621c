/*
 * Checks the order of the strip, its pages and the choice of the large picture, with people
 * written as short words.
 */
import { expect, test } from 'vitest';
import type { UserMediaInfo } from '@/platform/media/renderer/conference';
import { chooseMain, cutPage, sequenceStrip } from './choice';

/** "eve!+": the host, whose camera is on; "(bob)" may not be seen. */
const users = (names: string) =>
  names.split(' ').map((name) => {
    const [mediaUid] = name.match(/\w+/)!;
    // "(ann)+" becomes role 0, camera 1 and mediaState 0.
    const [role, camera, mediaState] = [name.includes('!'), name.includes('+'), !name.startsWith('(')].map(Number);
    return { mediaUid, role, camera, mediaState } as UserMediaInfo;
  });
const namesOf = (people: readonly UserMediaInfo[]) => people.map(({ mediaUid }) => mediaUid).join(' ');

// In the second case ann, bob and dan share the last rank, whatever their cameras do, and keep the
// order in which they were listed.
test.each([
  ['me ann bob+ eve!', 'me eve bob ann'],
  ['(ann)+ (bob) cid (dan)+ me!', 'me cid ann bob dan'],
])('the strip shows %s in order', (listed, strip) => {
  expect(namesOf(sequenceStrip(users(listed), 'me'))).toBe(strip);
});

// Pages hold four, so page 1 of five people shows just the last one and the own picture is out of
// sight.
test.each([
  ['alone', 'me!', 0, 'me'],
  ['of two the other one', 'me! ann', 0, 'ann'],
  ['for guests the host', 'me eve! ann', 0, 'eve'],
  ['for the host the first guest', 'me! ann bob', 0, 'ann'],
  ['without a host the first other one', 'me ann bob', 0, 'ann'],
  ['on a later page the host', 'me eve! ann bob cid', 1, 'eve'],
  ['on a later page without a host the own picture', 'me ann bob cid dan', 1, 'me'],
])('large is %s', (_who, listed, page, large) => {
  const strip = users(listed);
  expect(chooseMain(strip, cutPage(strip, page, 4).shown, 'me')?.mediaUid).toBe(large);
});

test('an emptied page gives way to the one before', () => {
  const strip = users('me ann bob cid dan eve');
  expect(cutPage(strip, 1, 4)).toEqual({ page: 1, pages: 2, shown: strip.slice(4) });
  // Four people fill one page, so the wanted page 1 becomes 0.
  expect(cutPage(strip.slice(0, 4), 1, 4)).toEqual({ page: 0, pages: 1, shown: strip.slice(0, 4) });
});
