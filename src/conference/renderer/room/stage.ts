import { computed, reactive, ref, watch } from 'vue';
import type { Conference } from '@/platform/media/renderer/conference/types';
import { chooseMain, cutPage, sequenceStrip } from './choice';
import type { People } from './people';

/** For `setRemoteVideoStreamType`. */
const TYPE = { LARGE: 0, SMALL: 1 } as const;

/** Who is seen large, and who in the strip. Nothing comes from cameras that nobody sees. */
export function createStage(conference: Conference, people: People) {
  const isFullScreen = ref(false);
  /** The window can't be seen. */
  const isPaused = ref(false);
  const mainVideoMediaUid = ref('');
  /** `userCombinedId` of the one whom the host wants everybody to see large. */
  const broadcast = ref('');
  /** The strip's page, and how many people it takes. */
  const curPageNum = ref(0);
  const pageSize = ref(4);
  /** Whose camera has changed while nobody saw them: they may come into sight. */
  const awaited = ref<readonly string[]>([]);

  const own = computed(() => people.localUserMediaInfo?.mediaUid ?? '');
  const strip = computed(() => sequenceStrip(people.originUserList, own.value));
  const cut = computed(() => cutPage(strip.value, curPageNum.value, pageSize.value));

  const uidOf = (combinedId: string) => people.originUserList.find((user) => user.userCombinedId === combinedId)?.mediaUid;

  function chooseAnew(): void {
    const chosen = uidOf(broadcast.value) ?? chooseMain(strip.value, cut.value.shown, own.value)?.mediaUid;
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
      const isThere = users.some(({ mediaUid }) => mediaUid === mainVideoMediaUid.value);
      const isNewPair = users.length === 2 && users.some(({ mediaUid }) => !earlier.has(mediaUid));
      if (!isThere || isNewPair) chooseAnew();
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
      const seen = new Set([...cut.value.shown.map(({ mediaUid }) => mediaUid), ...awaited.value, mainVideoMediaUid.value]);
      return people.originUserList
        .filter(({ mediaUid }) => mediaUid !== own.value)
        .map(({ mediaUid }) => ({
          mediaUid,
          isReceived: !isPaused.value && seen.has(mediaUid),
          type: mediaUid === mainVideoMediaUid.value ? TYPE.LARGE : TYPE.SMALL,
        }));
    },
    (streams) => {
      for (const { mediaUid, isReceived, type } of streams) {
        conference.setRemoteVideoStreamType(mediaUid, type);
        conference.enableRemoteVideoStream(mediaUid, isReceived ? 1 : 0);
      }
    },
  );

  return reactive({
    isFullScreen,
    isPaused,
    broadcast,
    pageSize,
    mainVideoMediaUid,
    main: computed(() => people.originUserList.find(({ mediaUid }) => mediaUid === mainVideoMediaUid.value)),
    /** The people of the strip's page. Of two, the one who isn't seen large. */
    tiles: computed(() =>
      strip.value.length > 2 ? cut.value.shown : cut.value.shown.filter(({ mediaUid }) => mediaUid !== mainVideoMediaUid.value),
    ),
    isFirstPage: computed(() => cut.value.page === 0),
    slidePageTotal: computed(() => cut.value.pages),
    prePage: () => turnTo(Math.max(0, cut.value.page - 1)),
    /** From the last page to the first. */
    nextPage: () => turnTo((cut.value.page + 1) % cut.value.pages),
  });
}

export type Stage = ReturnType<typeof createStage>;
