import { computed, reactive, ref } from 'vue';
import { screenOf, type Place, type ShownWindow } from '@/common/offers/share';
import { scopedLogger } from '@/framework/renderer';
import { i18n } from '@/langs';
import { PERSON_REFUSED, type ScreenDisplayInfo, type ScreenWindowInfo, type StartShareParams } from '@/platform/media/renderer/conference';
import type { Conference } from '@/platform/media/renderer/conference/types';
import type { VideoProfile } from '@/platform/media/renderer/types';
import { toast as kitToast } from '@/ui/toast';
import { ConferenceErrorCodes, responseHandler } from '../responses';
import type { People } from './people';

const logger = scopedLogger('sharing', 'conference');

/** Failures that need no words of the room: the person has read of them, or has wanted it so. */
const TOLD: (number | string)[] = [ConferenceErrorCodes.CONF_ERR_SHARE_FORBIDDEN, PERSON_REFUSED];

/** The meeting's own window, and those around a shared screen. */
export interface Windows {
  show(...window: ShownWindow): void;
  /** Those around the shared screen, or one of them. */
  hide(name?: ShownWindow[0]): void;
  minimise(): void;
  bringBack(): void;
}

interface Surroundings {
  conference: Conference;
  people: People;
  windows: Windows;
  isOnline(): boolean;
  toast(text: string): void;
}

/** What can be shared, and what of it the person has chosen. */
interface Choice {
  screens: ScreenDisplayInfo[];
  windows: ScreenWindowInfo[];
  type: StartShareParams['shareType'];
  index: number;
}

/** The own shared screen. That it's shared shows in the own record. */
export function createSharing({ conference, people, windows, isOnline, toast }: Surroundings) {
  let profile: VideoProfile;
  const isShowShareSelectorWin = ref(false);
  const choice = ref<Choice>({ screens: [], windows: [], type: 'screen', index: 0 });
  /** The others are to hear what the computer plays, where that is possible. */
  const shareAudio = ref(false);
  const hasAudio = ref(false);
  /** Somebody else shares, and would be cut off. */
  const isConfirming = ref(false);
  /** Where the shared screen or window is; none while the person shares nothing. */
  const shareScreenId = ref<Place>();
  /** The whole screen that it is on. */
  const screen = computed(() => {
    const places = choice.value.screens.map(({ displayId }) => displayId);
    return shareScreenId.value && screenOf(shareScreenId.value, places);
  });

  const failed = () => toast(i18n.t('CONFERENCE_MODULE.CONF_OPERATION_FAILURE'));

  function getStartShareParams(): [StartShareParams, Place] | undefined {
    const { type, index, screens, windows: others } = choice.value;
    const { width, height, bitrate, frameRate } = profile;
    const encodeParams = { width, height, bitrate, frameRate };
    if (type === 'screen') {
      const shareObject = screens[index];
      return shareObject && [{ shareType: type, shareObject, encodeParams }, shareObject.displayId];
    }
    const shareObject = others[index];
    return shareObject && [{ shareType: type, shareObject, encodeParams }, shareObject];
  }

  async function beginSound(): Promise<void> {
    if ((await conference.enableLoopbackRecording(true, null)) === 0) return;
    shareAudio.value = false;
    toast(i18n.t('OV_ShareAudioFailed'));
  }

  /** The others have heard what this computer plays; no longer. */
  async function endSound(): Promise<void> {
    if (!shareAudio.value) return;
    shareAudio.value = false;
    logger.info('no sound any more:', await conference.enableLoopbackRecording(false, null));
  }

  /** Lets the person choose. */
  function shareHandler(): void {
    isConfirming.value = false;
    choice.value = { screens: conference.getScreenDisplaysInfo(), windows: conference.getScreenWindowsInfo(), type: 'screen', index: 0 };
    shareAudio.value = false;
    void conference.hasLoopback().then((isThere) => (hasAudio.value = isThere));
    isShowShareSelectorWin.value = true;
  }

  function startShareSelf(): void {
    const chosen = getStartShareParams();
    if (!chosen) return failed();
    const [params, place] = chosen;
    conference.startShare(params, (answer) => {
      const { code } = responseHandler('startShare', answer);
      if (code === ConferenceErrorCodes.CONF_ERR_CONF_SHARE) toast(i18n.t('CONFERENCE_MODULE.CONF_SHARE_SCREEN_ERROR_CONFLICT'));
      else if (code && !TOLD.includes(code)) failed();
      if (code) return;
      windows.hide();
      shareScreenId.value = place;
      windows.minimise();
      if (params.shareType === 'screen') windows.show('box', place, null);
      if (shareAudio.value) void beginSound();
    });
  }

  /** The windows around the shared screen have nothing to stand around any more. */
  function closeWindows(): void {
    if (!shareScreenId.value) return;
    shareScreenId.value = undefined;
    windows.hide();
    windows.bringBack();
    void endSound();
  }

  return reactive({
    isShowShareSelectorWin,
    choice,
    shareAudio,
    hasAudio,
    isConfirming,
    shareScreenId,
    screen,

    shareHandler,

    /** How the others get the picture at its best. */
    setProfile(given: VideoProfile): void {
      profile = given;
    },

    /** The person wants to share, and is asked first where that ends somebody else's sharing. */
    ask(): void {
      const own = people.localUserMediaInfo?.userId;
      if (!isOnline()) failed();
      else if (people.originUserList.some(({ shareState, userId }) => shareState && userId !== own)) isConfirming.value = true;
      else shareHandler();
    },

    turnTo(type: Choice['type']): void {
      choice.value.type = type;
      choice.value.index = 0;
    },

    clickConfirmSharing(): void {
      isShowShareSelectorWin.value = false;
      startShareSelf();
    },

    /** By the person's own wish. */
    stopShareSelf(): void {
      closeWindows();
      conference.stopShare(({ code }) => {
        // Nobody sees it any more, whatever the server says, and it hears of it as soon as the line is back.
        if (code) logger.error('the meeting still says that the screen is shared:', code);
      });
    },

    follow(): void {
      conference.onUserShare(({ shareState, mediaUid }) => {
        people.refresh();
        // Others have ended it, or the person has closed what was shared.
        if (shareState || !shareScreenId.value || mediaUid !== people.localUserMediaInfo?.mediaUid) return;
        closeWindows();
        kitToast(i18n.t('CONFERENCE_MODULE.CONF_SHARE_SCREEN_STOP_BY_SERVER'));
      });
    },

    /** The meeting is over for this person. */
    end: closeWindows,
  });
}

export type Sharing = ReturnType<typeof createSharing>;
