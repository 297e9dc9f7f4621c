import { computed } from 'vue';
import { i18n } from '@/langs';
import { useRoom } from './room';

/** The person's own microphone and, unless everybody takes part by sound alone, camera: what a click does to them. */
export function useSwitches() {
  const { devices, hasVideo, people } = useRoom();
  return computed(() => {
    const { mic, camera } = people.localUserMediaInfo ?? {};
    const microphone = mic
      ? { icon: 'ic_mic_on', label: i18n.t('CONFERENCE_MODULE.CONF_TEXT_MUTE'), run: () => devices.muteself(0) }
      : { icon: 'ic_mic_off', label: i18n.t('CONFERENCE_MODULE.CONF_HOWLING_UNMUTE'), run: () => devices.muteself(1) };
    if (!hasVideo.value) return [microphone];
    const video = camera
      ? { icon: 'ic_camera_on', label: i18n.t('CONFERENCE_MODULE.CONF_UERENCE_CLOSE_CAMERA'), run: () => devices.cameraself(0) }
      : { icon: 'ic_camera_off', label: i18n.t('CONFERENCE_MODULE.CONF_UERENCE_OPEN_CAMERA'), run: () => devices.cameraself(1) };
    return [microphone, video];
  });
}
