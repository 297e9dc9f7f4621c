import { computed, reactive, ref, watch } from 'vue';
import type { UserMediaInfo } from '@/platform/media/renderer/conference';
import type { Conference } from '@/platform/media/renderer/conference/types';
import { chooseMain, cutPage, sequenceStrip } from './choice';
import type { People } from './people';

/** For `setRemoteVideoStreamType`. */
const TYPE = { LARGE: 0, SMALL: 1 } as const;

/** What is seen of somebody: the camera, or the shared screen. */
export interface Picture {
  uid: string;
  user: UserMediaInfo;
  isShare: boolean;
}

const cameraOf = (user: UserMediaInfo): Picture => ({ uid: user.mediaUid, user, isShare: false });
const screenOf = (user: UserMediaInfo): Picture => ({ uid: user.shareMediaUid, user, isShare: true });

/** Who is seen large, and who in the strip. Nothing comes of pictures that nobody sees. */
export function createStage(conference: Conference, people: People) {
  const isFullScreen = ref(false);
  /** The window can't be seen. */
  const isPaused = ref(false);
  /** The `mediaUid` of somebody's camera, or the `shareMediaUid` of the shared screen. */
  const mainVideoMediaUid = ref('');
  /** `userCombinedId` of the one whom the host wants everybody to see large. */
  const broadcast = ref('');
  /** The strip's page, and how many pictures it takes. */
  const curPageNum = ref(0);
  const pageSize = ref(4);
  /** Whose camera has changed while nobody saw them: they may come into sight. */
  const awaited = ref<readonly string[]>([]);

  const own = computed(() => people.localUserMediaInfo?.mediaUid ?? '');
  const strip = computed(() => sequenceStrip(people.originUserList, own.value));
  const share = computed(() => people.originUserList.filter(({ shareState }) => shareState).map(screenOf)[0]);
  /** What the strip has room for. The person knows the own screen. */
  const pictures = computed(() => {
    const screen = share.value && share.value.user.mediaUid !== own.value ? [share.value] : [];
    return [...screen, ...strip.value.map(cameraOf)];
  });
  const main = computed(() => [...strip.value.map(cameraOf), share.value].find((each) => each?.uid === mainVideoMediaUid.value));
  const cut = computed(() => cutPage(pictures.value, curPageNum.value, pageSize.value));

  const uidOf = (combinedId: string) => people.originUserList.find((user) => user.userCombinedId === combinedId)?.mediaUid;

  function chooseAnew(): void {
    const seen = cut.value.shown.filter(({ isShare }) => !isShare).map(({ user }) => user);
    const chosen = uidOf(broadcast.value) ?? chooseMain(strip.value, seen, own.value)?.mediaUid;
    mainVideoMediaUid.value = chosen ?? mainVideoMediaUid.value;
  }

  function turnTo(page: number): void {
    awaited.value = [];
    curPageNum.value = page;
  }

  watch(
    () => people.originUserList,
    (users, before) => {
      curPageNum.value = cut.value.page;
      const earlier = new Map(before.map((user) => [user.mediaUid, user]));
      const hasBegun = share.value && !earlier.get(share.value.user.mediaUid)?.shareState;
      const isNewPair = users.length === 2 && users.some(({ mediaUid }) => !earlier.has(mediaUid));
      if (hasBegun) mainVideoMediaUid.value = share.value!.uid;
      else if (!main.value || isNewPair) chooseAnew();
      const changed = users.filter(({ mediaUid, camera }) => earlier.has(mediaUid) && earlier.get(mediaUid)!.camera !== camera);
      if (changed.length) awaited.value = [...awaited.value, ...changed.map(({ mediaUid }) => mediaUid)];
    },
    { flush: 'sync' },
  );

  watch(
    broadcast,
    (now, before) => {
      if (now || mainVideoMediaUid.value === uidOf(before)) chooseAnew();
    },
    { flush: 'sync' },
  );

  watch(
    () => {
      const seen = new Set([...cut.value.shown.map(({ uid }) => uid), ...awaited.value, mainVideoMediaUid.value]);
      return [...strip.value.map(cameraOf), ...strip.value.map(screenOf)]
        .filter(({ user }) => user.mediaUid !== own.value)
        .map(({ uid, isShare }) => ({
          uid,
          isShare,
          isReceived: !isPaused.value && seen.has(uid),
          type: uid === mainVideoMediaUid.value ? TYPE.LARGE : TYPE.SMALL,
        }));
    },
    (streams) => {
      for (const { uid, isShare, isReceived, type } of streams) {
        conference.setRemoteVideoStreamType(uid, type);
        conference.enableRemoteVideoStream(uid, isReceived ? 1 : 0, isShare);
      }
    },
  );

  return reactive({
    isFullScreen,
    isPaused,
    broadcast,
    pageSize,
    mainVideoMediaUid,
    main,
    /** The pictures of the strip's page. Of two, the one that isn't seen large. */
    tiles: computed(() =>
      pictures.value.length > 2 ? cut.value.shown : cut.value.shown.filter(({ uid }) => uid !== mainVideoMediaUid.value),
    ),
    isFirstPage: computed(() => cut.value.page === 0),
    slidePageTotal: computed(() => cut.value.pages),
    prePage: () => turnTo(Math.max(0, cut.value.page - 1)),
    /** From the last page to the first. */
    nextPage: () => turnTo((cut.value.page + 1) % cut.value.pages),
  });
}

export type Stage = ReturnType<typeof createStage>;
