import { scopedLogger } from '@/framework/renderer';
import { i18n } from '@/langs';
import { DEVICE_FAILED, type Callback, type Flag, type OwnDevice } from '@/platform/media/renderer/conference';
import type { Conference } from '@/platform/media/renderer/conference/types';
import { ConferenceConstants } from '../../common/constants';
import { useConferenceStore } from '../store';
import type { People } from './people';

const logger = scopedLogger('ownDevices', 'conference');

const { CONF_NOTIFY_SELF, CONF_NOTIFY_BE_CLOSED, CONF_NOTIFY_BE_INVITE_OPEN, CONF_NOTIFY_All_OPEN_OR_CLOSE } = ConferenceConstants;

type Cause =
  | typeof CONF_NOTIFY_SELF
  | typeof CONF_NOTIFY_BE_CLOSED
  | typeof CONF_NOTIFY_BE_INVITE_OPEN
  | typeof CONF_NOTIFY_All_OPEN_OR_CLOSE;

/** What the person reads when the host has switched it off, and while the host is against switching it on. */
const TEXTS = {
  enableMic: {
    [CONF_NOTIFY_BE_CLOSED]: 'CONFERENCE_MODULE.CONF_BEEN_MUTED',
    [CONF_NOTIFY_All_OPEN_OR_CLOSE]: 'CONFERENCE_MODULE.CONF_ALL_MUTE',
    blocked: 'CONFERENCE_MODULE.CONF_ATTENDEE_NOT_ALLOW_UNMUTE',
  },
  enableCamera: {
    [CONF_NOTIFY_BE_CLOSED]: 'CONFERENCE_MODULE.CONF_BEEN_CLOSE_CAMERA',
    [CONF_NOTIFY_All_OPEN_OR_CLOSE]: 'CONFERENCE_MODULE.CONF_CLOSE_ALL_CAMERA',
    blocked: 'CONFERENCE_MODULE.CONF_ATTENDEE_NOT_ALLOW_OPEN_CAMERA',
  },
};

/** How good the own picture may be: "Standard" and "HD". */
const PROFILES = [
  { bitrate: 500, frameRate: 15, width: 640, height: 360 },
  { bitrate: 1130, frameRate: 15, width: 1280, height: 720 },
] as const;

interface Surroundings {
  conference: Conference;
  people: People;
  /** Tells the person when the computer has no network. What they wanted is done all the same. */
  checkNetShowTips(): void;
  toast(text: string): void;
}

/** The own microphone and camera. How they are shows in the own record. */
export function createOwnDevices({ conference, people, checkNetShowTips, toast }: Surroundings) {
  const store = useConferenceStore();
  /** The camera went off with the screen, and nobody has touched it since. */
  let isLockScreen = false;

  function failureOf(device: OwnDevice): string {
    if (device === 'microphone') return i18n.t('CONFERENCE_MODULE.CONF_MICROPHONE_FAILED');
    return i18n.t(conference.getVideoDevices().length ? 'OV_BeautyFailedStartCamera' : 'OV_BeautyCameraNotDetected');
  }
  const tellFailed = (devices: readonly OwnDevice[]) => toast(devices.map(failureOf).join('\n'));
  const switched =
    (device: OwnDevice): Callback =>
    ({ code, msg }) => {
      if (!code) return;
      logger.error('switching the', device, 'failed:', code, msg);
      if (code === DEVICE_FAILED) tellFailed([device]);
      else toast(i18n.t('CONFERENCE_MODULE.CONF_OPERATION_FAILURE'));
    };
  const muteCamera = (enableCamera: Flag) => conference.muteCamera({ targetUserId: 'self', enableCamera }, switched('camera'));

  /** Guests who want to be heard or seen need the right to it, and that the host has nothing against it. */
  function isAllowed(device: keyof typeof TEXTS): boolean {
    const { role, mediaState, raiseHands } = people.localUserMediaInfo ?? {};
    const isBlocked = store.inConferenceInfo?.[device] === 0;
    if (role !== 0 || (mediaState && !isBlocked)) return true;
    if (!raiseHands) toast(i18n.t('CONFERENCE_MODULE.CONF_REQUIRE_HAND_RAISE'));
    else toast(i18n.t(isBlocked ? TEXTS[device].blocked : 'CONFERENCE_MODULE.CONF_WAIT_FOR_AUTH'));
    return false;
  }

  /** True: it is to be switched. */
  function announce(device: keyof typeof TEXTS, enable: Flag, cause: Cause): boolean {
    if (cause === CONF_NOTIFY_SELF) return !enable || isAllowed(device);
    if (cause !== CONF_NOTIFY_BE_INVITE_OPEN) toast(i18n.t(TEXTS[device][cause]));
    return true;
  }

  return {
    muteself(enableMic: Flag, cause: Cause = CONF_NOTIFY_SELF): void {
      checkNetShowTips();
      if (announce('enableMic', enableMic, cause)) conference.mute({ targetUserId: 'self', enableMic }, switched('microphone'));
    },

    cameraself(enableCamera: Flag, cause: Cause = CONF_NOTIFY_SELF): void {
      checkNetShowTips();
      if (!conference.getVideoDevices().length) {
        if (enableCamera) toast(i18n.t('OV_BeautyCameraNotDetected'));
        return;
      }
      if (!announce('enableCamera', enableCamera, cause)) return;
      isLockScreen = false;
      muteCamera(enableCamera);
    },

    /** Nobody is seen who has left the computer. */
    screenLocked(isLocked: boolean): void {
      if (isLocked ? !people.localUserMediaInfo?.camera : !isLockScreen) return;
      isLockScreen = isLocked;
      muteCamera(isLocked ? 0 : 1);
    },

    follow(): void {
      conference.onDevicesFailed(tellFailed);
    },

    /** 0 or 1, as in the dialog. */
    selectRenderMode(mode: 0 | 1): void {
      logger.info('picture', mode, conference.setVideoEncoderConfiguration(PROFILES[mode]));
    },
  };
}

export type OwnDevices = ReturnType<typeof createOwnDevices>;
