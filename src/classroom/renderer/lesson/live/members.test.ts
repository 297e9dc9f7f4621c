import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { LIVE_ROLE } from '@/platform/media/renderer/liveCast';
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
