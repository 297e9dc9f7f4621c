import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { LIVE_PLACE_KEPT } from '@/platform/media/common/liveLine';
import { LIVE_ROLE, type LiveParticipant } from '@/platform/media/renderer/liveCast';
import { createMembers } from './members';
import { testLesson } from './testing';

let lesson: Awaited<ReturnType<typeof testLesson>>;
beforeEach(async () => (lesson = await testLesson()));
afterEach(() => lesson.end());

test('whoever was there first is listed, though the service refuses at first', async () => {
  const { room, store, make } = lesson;
  const page = (participantId: string, cursor?: string) => ({
    code: 0,
    result: { participants: [{ participantId, businessRole: LIVE_ROLE.CDN_AUDIENCE }], cursor },
  });
  room.answers.getUserList = [{ code: 500 }, page('1', 'next'), { code: 500 }, page('2')];
  make(() => createMembers(room.live));
  store.$patch({ roomId: 'room', groupId: 'group' });
  await vi.advanceTimersByTimeAsync(60_000);
  expect(store.msgStudentList.map(({ participantId }) => participantId)).toEqual(['1', '2']);
  expect(room.called('getUserList')).toHaveLength(4);
});

test('whoever has lost the line is awaited until they are back, or out for good', async () => {
  const { room, make } = lesson;
  const members = make(() => createMembers(room.live));
  const participant = { participantId: '1', businessRole: LIVE_ROLE.CDN_AUDIENCE } as LiveParticipant;
  members.leave({ participant, isKept: true });
  expect(members.awaited()).toEqual([{ participantId: '1' }]);
  members.join(participant);
  expect(members.awaited()).toEqual([]);
  members.leave({ participant, isKept: true });
  await vi.advanceTimersByTimeAsync(LIVE_PLACE_KEPT);
  expect(members.awaited()).toEqual([]);
});
