import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { effectScope, type EffectScope } from 'vue';
import { clientApiWorld } from '@/common/login/testing';
import { ACCOUNT } from '@/framework/common/account';
import { injector } from '@/framework/renderer';
import { LIVE_ROLE, type LiveParticipant } from '@/platform/media/renderer/liveCast';
import { useClassroomStore } from '../../server/store';
import { createImHandler } from './imHandler';
import { testLive, type TestLive } from './testing';

const TUTOR = '1';

let scope: EffectScope;
let room: TestLive;
let store: ReturnType<typeof useClassroomStore>;

beforeEach(async () => {
  setActivePinia(createPinia());
  clientApiWorld();
  scope = effectScope();
  store = useClassroomStore();
  store.creatorId = TUTOR;
  room = await testLive();
});
afterEach(() => scope.stop());

function begin(userId: string): void {
  injector.get(ACCOUNT)!.setAttrs({ userInfo: { userId } });
  scope.run(() => createImHandler(room.live))!.initListener();
}

test('a tutor hopes for twelve tries to get the line back, and hears when it is', () => {
  begin(TUTOR);
  const after = (attempt: number) => {
    room.raise('onWebsocketReconnecting', attempt);
    return store.websocketState;
  };
  expect([1, 11, 12, 13].map(after)).toEqual(['reconnecting', 'reconnecting', 'disconnected', 'disconnected']);
  room.raise('onWebsocketReconnected');
  expect(store.websocketState).toBe('reconnected');
  expect(after(1)).toBe('reconnecting');
  expect(room.called('leaveLiveRoom')).toEqual([]);
});

test('a student is out of the lesson with the first failed try after the place was kept', () => {
  begin('2');
  room.raise('onWebsocketReconnecting', 2);
  expect(store.websocketState).toBe('');
  room.raise('onWebsocketReconnecting', 0);
  expect(store.websocketState).toBe('reconnecting');
  expect(room.called('leaveLiveRoom')).toEqual([]);
  room.raise('onWebsocketReconnecting', 1);
  expect(store.websocketState).toBe('disconnected');
  expect(room.called('leaveLiveRoom')).toHaveLength(1);
});

test('only the tutor comes, goes and ends the lesson', () => {
  begin('2');
  const join = (businessRole: typeof LIVE_ROLE.ANCHOR | typeof LIVE_ROLE.CDN_AUDIENCE) =>
    room.raise('onJoinLiveNotify', { code: 0, result: { businessRole, liveId: '5', liveRoomId: '6' } });
  const exit = (businessRole: typeof LIVE_ROLE.ANCHOR | typeof LIVE_ROLE.CDN_AUDIENCE, participantId: string) => {
    const participant = { participantId } as LiveParticipant;
    room.raise('onExitLiveNotify', { code: 0, result: { businessRole, participant, mediaUid: 1, linkMicParticipantId: participantId } });
  };
  join(LIVE_ROLE.CDN_AUDIENCE);
  expect(store.teacherIsInLive).toBe(false);
  join(LIVE_ROLE.ANCHOR);
  exit(LIVE_ROLE.CDN_AUDIENCE, '3');
  expect([store.teacherIsInLive, store.liveId, store.liveCastState]).toEqual([true, '5', 1]);
  exit(LIVE_ROLE.ANCHOR, TUTOR);
  expect(store.teacherIsInLive).toBe(false);

  room.raise('onEndLiveNotify', { code: 500 });
  expect(store.endLiveStatus).toBe(false);
  room.raise('onEndLiveNotify', { code: 0, result: { endMessage: 'userComplain' } });
  expect([store.endLiveStatus, store.endLiveReason, store.liveCastState]).toEqual([true, 'userComplain', 2]);
});

test('who comes after the tutor, and before their first states, sees them by those', () => {
  begin('2');
  room.raise('onBusinessStatesChangedNotify', { code: 0, result: { businessStates: { room_start_time: '2027-01-01T10:00:00Z' } } });
  expect(store.teacherIsInLive).toBe(true);
});

test('each change of the lesson sends all of it', async () => {
  await room.live.businessStatesChanged({ enableim: false, room_start_time: '2027-01-01T10:00:00Z' });
  await room.live.businessStatesChanged({ mutemessage: 'mutemessage', muteAllStatus: 0 });
  const [, [states]] = room.called('businessStatesChanged') as [unknown, [Record<string, unknown>]];
  expect({ ...states, enableim: JSON.parse(states.enableim as string), mutemessage: JSON.parse(states.mutemessage as string) }).toEqual({
    logindevice: 'pc',
    enableim: { attr: { status: 0 }, command: 'enableim' },
    mutemessage: { attr: { status: 2 }, command: 'mutemessage' },
    room_start_time: '2027-01-01T10:00:00Z',
    muteAllStatus: 0,
  });
});
