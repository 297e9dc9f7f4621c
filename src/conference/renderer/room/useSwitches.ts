import { computed } from 'vue';
import { i18n } from '@/langs';
import type { UserMediaInfo } from '@/platform/media/renderer/conference';
import { useRoom } from './room';

/**
 * Somebody's microphone and, unless everybody takes part by sound alone, camera: what a click does to them. The person's own
 * ones without an argument; those of others are for the host.
 */
export function useSwitches(getUser?: () => UserMediaInfo) {
  const { devices, hasVideo, hosting, people } = useRoom();
  return computed(() => {
    const own = people.localUserMediaInfo;
    const user = getUser?.() ?? own;
    const isOther = user && user.mediaUid !== own?.mediaUid;
    const mute = () => (isOther ? hosting.mute(user) : devices.muteself(user?.mic ? 0 : 1));
    const microphone = user?.mic
      ? { icon: 'ic_mic_on', label: i18n.t('CONFERENCE_MODULE.CONF_TEXT_MUTE'), run: mute }
      : { icon: 'ic_mic_off', label: i18n.t('CONFERENCE_MODULE.CONF_HOWLING_UNMUTE'), run: mute };
    if (!hasVideo.value) return [microphone];
    const turn = () => (isOther ? hosting.camera(user) : devices.cameraself(user?.camera ? 0 : 1));
    const video = user?.camera
      ? { icon: 'ic_camera_on', label: i18n.t('CONFERENCE_MODULE.CONF_UERENCE_CLOSE_CAMERA'), run: turn }
      : { icon: 'ic_camera_off', label: i18n.t('CONFERENCE_MODULE.CONF_UERENCE_OPEN_CAMERA'), run: turn };
    return [microphone, video];
  });
}
