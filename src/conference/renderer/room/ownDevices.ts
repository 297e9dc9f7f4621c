import { scopedLogger } from '@/framework/renderer';
import { i18n } from '@/langs';
import { DEVICE_FAILED, type Callback, type Flag } from '@/platform/media/renderer/conference';
import type { Conference } from '@/platform/media/renderer/conference/types';

const logger = scopedLogger('ownDevices', 'conference');

/** How good the own picture may be: "Standard" and "HD". */
const PROFILES = [
  { bitrate: 500, frameRate: 15, width: 640, height: 360 },
  { bitrate: 1130, frameRate: 15, width: 1280, height: 720 },
] as const;

interface Surroundings {
  conference: Conference;
  /** Tells the person when the computer has no network. What they wanted is done all the same. */
  checkNetShowTips(): void;
  toast(text: string): void;
  isCameraOn(): boolean;
}

/** The own microphone and camera. How they are shows in the own record. */
export function createOwnDevices({ conference, checkNetShowTips, toast, isCameraOn }: Surroundings) {
  /** The camera went off with the screen, and nobody has touched it since. */
  let isLockScreen = false;

  const done =
    (what: string): Callback =>
    ({ code, msg }) => {
      if (code) logger.error(what, 'failed:', code, msg);
    };
  const muteCamera = (enableCamera: Flag) =>
    conference.muteCamera({ targetUserId: 'self', enableCamera }, (response) => {
      done('switching the camera')(response);
      if (response.code === DEVICE_FAILED) toast(i18n.t('OV_BeautyFailedStartCamera'));
    });

  return {
    muteself(enableMic: Flag): void {
      checkNetShowTips();
      conference.mute({ targetUserId: 'self', enableMic }, done('switching the microphone'));
    },

    cameraself(enableCamera: Flag): void {
      checkNetShowTips();
      if (!conference.getVideoDevices().length) {
        toast(i18n.t('OV_BeautyCameraNotDetected'));
        return;
      }
      isLockScreen = false;
      muteCamera(enableCamera);
    },

    /** Nobody is seen who has left the computer. */
    screenLocked(isLocked: boolean): void {
      if (isLocked ? !isCameraOn() : !isLockScreen) return;
      isLockScreen = isLocked;
      muteCamera(isLocked ? 0 : 1);
    },

    /** 0 or 1, as in the dialog. */
    selectRenderMode(mode: 0 | 1): void {
      logger.info('picture', mode, conference.setVideoEncoderConfiguration(PROFILES[mode]));
    },
  };
}
