import { computed, reactive, ref, shallowRef } from 'vue';
import type {
  LocalAudioStats,
  LocalVideoStats,
  RemoteAudioStats,
  RemoteVideoStats,
  UserMediaInfo,
} from '@/platform/media/renderer/conference';
import type { Conference } from '@/platform/media/renderer/conference/types';
import { useConferenceStore } from '../store';
import type { People } from './people';

/** `type` of a report of a shared screen. */
const SCREEN = 1;

/** The latest report of each stream, in the order of their first ones. */
function replaced<Stats extends { uid: number }>(list: readonly Stats[], states: Stats): Stats[] {
  const at = list.findIndex(({ uid }) => uid === states.uid);
  return at === -1 ? [...list, states] : list.with(at, states);
}

/** What is sent and received. Collected only while the person looks at it; closing keeps the last figures. */
export function createNetQuality(conference: Conference, people: People) {
  const store = useConferenceStore();
  const isShowNetQualityWin = ref(false);
  const localAudioStats = shallowRef<LocalAudioStats>();
  const localVideoStats = shallowRef<LocalVideoStats>();
  const remoteAudioStats = shallowRef<readonly RemoteAudioStats[]>([]);
  const remoteVideoStats = shallowRef<readonly RemoteVideoStats[]>([]);
  const remoteShareStats = shallowRef<readonly RemoteVideoStats[]>([]);
  /** The own camera's picture goes out in two sizes. */
  let sizes: LocalVideoStats[] = [];

  /** Only those of people who send something. */
  const running = <Stats extends { uid: number; receivedBitrate: number }>(list: readonly Stats[], sign: 'mic' | 'camera' | 'shareState') =>
    list.filter(({ uid, receivedBitrate }) => {
      const isSender = (user: UserMediaInfo) => user.mediaUid === String(uid) && user[sign];
      return receivedBitrate > 0 && people.originUserList.some(isSender);
    });
  const whileOpen =
    <Notice>(take: (notice: Notice) => void) =>
    (notice: Notice) => {
      if (isShowNetQualityWin.value) take(notice);
    };

  function clear(): void {
    localAudioStats.value = undefined;
    localVideoStats.value = undefined;
    remoteAudioStats.value = [];
    remoteVideoStats.value = [];
    remoteShareStats.value = [];
    sizes = [];
  }

  return reactive({
    isShowNetQualityWin,
    clear,
    localAudioStats: computed(() => (people.localUserMediaInfo?.mic ? localAudioStats.value : undefined)),
    localVideoStats: computed(() => {
      const { camera, shareState } = people.localUserMediaInfo ?? {};
      return camera || shareState ? localVideoStats.value : undefined;
    }),
    remoteAudioStats: computed(() => running(remoteAudioStats.value, 'mic')),
    /** The shared screen comes last. */
    remoteVideoStats: computed(() => [
      ...running(remoteVideoStats.value, 'camera'),
      ...running(remoteShareStats.value, 'shareState'),
    ]),

    showNetQualityWin(): void {
      clear();
      isShowNetQualityWin.value = true;
    },

    follow(): void {
      conference.onLocalAudioStats(whileOpen(({ states }) => (localAudioStats.value = states.sentBitrate ? states : undefined)));
      conference.onLocalVideoStats(
        whileOpen(({ states, type }) => {
          const isSharing = people.localUserMediaInfo?.shareState === 1;
          if (isSharing !== (type === SCREEN)) return;
          if (isSharing || !store.inConferenceInfo?.mediaProvider) {
            localVideoStats.value = states.sentBitrate ? states : undefined;
            return;
          }
          sizes.push(states);
          if (sizes.length < 2) return;
          const [first, second] = sizes as [LocalVideoStats, LocalVideoStats];
          localVideoStats.value = second.encodedFrameHeight > first.encodedFrameHeight ? second : first;
          sizes = [];
        }),
      );
      conference.onRemoteAudioStats(
        whileOpen(({ states }) => (remoteAudioStats.value = replaced(remoteAudioStats.value, states))),
      );
      conference.onRemoteVideoStats(
        whileOpen(({ states, type }) => {
          const list = type === SCREEN ? remoteShareStats : remoteVideoStats;
          list.value = replaced(list.value, states);
        }),
      );
    },
  });
}
