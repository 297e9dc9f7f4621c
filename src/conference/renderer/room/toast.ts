import { reactive, ref } from 'vue';
import { ConferenceConstants } from '../../common/constants';

/** One line above the pictures. A newer one takes the place of the one before. */
export function createToast() {
  const text = ref('');
  const isShown = ref(false);
  return reactive({
    text,
    isShown,
    show(newer: string): void {
      text.value = newer;
      isShown.value = true;
      setTimeout(() => (isShown.value = false), ConferenceConstants.TIMER_INTERVAL_3000_MS);
    },
  });
}
