import { reactive, shallowRef } from 'vue';
import type { Speaker } from '@/platform/media/renderer/conference';
import type { Conference } from '@/platform/media/renderer/conference/types';
import { ConferenceConstants } from '../../common/constants';

const { TIMER_INTERVAL_3000_MS, CONF_VOLUME_SECOND } = ConferenceConstants;

/** As much as the conference module is to smooth what it measures. */
const SMOOTH = 3;

/** The two who speak loudest. */
export function createSpeakers(conference: Conference) {
  const maxCurrentSpeaker = shallowRef<Speaker>();
  const secondCurrentSpeaker = shallowRef<Speaker>();
  const isSame = (one: Speaker, other: Pick<Speaker, 'userId' | 'deviceId'>) =>
    one.userId === other.userId && one.deviceId === other.deviceId;

  return reactive({
    maxCurrentSpeaker,
    secondCurrentSpeaker,
    enable: () => conference.enableAudioVolumeIndication(TIMER_INTERVAL_3000_MS, SMOOTH, true, CONF_VOLUME_SECOND),
    follow: () =>
      conference.onAudioVolumeIndication(({ speakers: [first, second] }) => {
        maxCurrentSpeaker.value = first;
        secondCurrentSpeaker.value = first && second && !isSame(first, second) ? second : undefined;
      }),
    /** From 0 to 255; 0 for everybody who isn't one of the two. */
    volumeOf: (user: Pick<Speaker, 'userId' | 'deviceId'>): number =>
      [maxCurrentSpeaker.value, secondCurrentSpeaker.value].find((each) => each && isSame(each, user))?.volume ?? 0,
  });
}
