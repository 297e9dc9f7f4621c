import { createPinia, setActivePinia } from 'pinia';
import { beforeAll, vi, type Mock } from 'vitest';
import { i18n } from '@/langs';
import type { TextTable } from '@/langs/catalogue';
import type { UserMediaInfo } from '@/platform/media/renderer/conference';
import type { Conference } from '@/platform/media/renderer/conference/types';
import type { Effects } from './effects';
import type { CloseWindow } from './leaving';
import { createRoom } from './room';

export const HOST = { userId: '100000001', deviceId: 'pc' };

/** What the test says of its own device. */
export const RECORD = {
  ...HOST,
  userCombinedId: '100000001#pc',
  mediaUid: '7',
  nickname: ' ',
  headImg: '',
  camera: 1,
  mic: 1,
  role: 1,
  mediaState: 1,
  raiseHands: 0,
} as UserMediaInfo;

/** For tests that compare what people read. */
export function speakEnglish(): void {
  beforeAll(async () => {
    await i18n.addCatalogue('CONFERENCE_MODULE.', import.meta.glob<TextTable>('../../langs/*.json', { import: 'default' }));
    await i18n.setLocale('en_US');
  });
}

/** A room in which the test plays the meeting client module. The first of `users` is the own device. */
export function testRoom() {
  vi.stubGlobal('localStorage', { getItem: () => null });
  vi.stubGlobal('screen', { availLeft: 0, availTop: 0 });
  setActivePinia(createPinia());
  const world = { isOnline: true, isSignedIn: true, cameras: [{}], users: [RECORD] };
  const handlers: Record<string, (...args: unknown[]) => void> = {};
  const known: Record<string, unknown> = {
    getLocalUser: () => world.users[0],
    getUserList: () => world.users,
    getWaitingRoomUsers: () => [],
    getVideoDevices: () => world.cameras,
    leaveConference: vi.fn((_all, left) => left({ code: 0 })),
  };
  const conference = new Proxy(known, {
    get: (target, name: string) =>
      name.startsWith('on') ? (handler: () => void) => void (handlers[name] = handler) : (target[name] ??= vi.fn()),
  });
  const close = vi.fn<CloseWindow>();
  const windows = { show: vi.fn(), hide: vi.fn(), minimise: vi.fn(), bringBack: vi.fn() };
  const room = createRoom({
    conference: conference as unknown as Conference,
    close,
    isOnline: () => world.isOnline,
    renewToken: async () => world.isSignedIn,
    introduce: () => undefined,
    effects: { initBackgroundBlur: async () => undefined } as unknown as Effects,
    windows,
  });

  const start = ({ userId = HOST.userId, mediaType = 0 } = {}) =>
    room.start(
      JSON.stringify({
        localMicStatus: 1,
        localCameraStatus: 1,
        userInfo: { userId },
        confDetail: { conferenceId: '5', chairmanId: HOST.userId, conferenceSettings: { mediaType, chairmanCode: '11', participantCode: '22' } },
      }),
    );
  /** Raises an event of the meeting client module. */
  const raise = (event: string, ...args: unknown[]) => handlers[event]!(...args);
  return {
    world,
    room,
    close,
    windows,
    start,
    raise,
    /** What the room has asked of the module. */
    calls: conference as Record<keyof Conference, Mock>,
    join(mediaProvider = 1): void {
      start();
      raise('onRtcInit');
      raise('onJoinConf', { code: 0, result: { conferenceId: '5', mediaProvider, chairmanId: HOST.userId, chairmanDeviceId: HOST.deviceId } });
    },
  };
}
