import { reactive, ref } from 'vue';
import { ConferenceConstants } from '../../common/constants';

/** One line above the pictures. A newer one takes the place of the one before, and has its own time. */
export function createToast() {
  const text = ref('');
  const isShown = ref(false);
  let timer: ReturnType<typeof setTimeout>;
  return reactive({
    text,
    isShown,
    show(newer: string): void {
      text.value = newer;
      isShown.value = true;
      clearTimeout(timer);
      timer = setTimeout(() => (isShown.value = false), ConferenceConstants.TIMER_INTERVAL_3000_MS);
    },
  });
}
