import { computed, onScopeDispose, ref } from 'vue';
import { formatDisplayTime } from '@/langs/digits';

/** Counts seconds from a start on, by ticks. It ends with the component that calls this. */
export function createTimer() {
  const time = ref(0);
  let timerId: ReturnType<typeof setInterval> | undefined;

  /** What was counted stays. */
  const stopTimer = () => clearInterval(timerId);
  onScopeDispose(stopTimer);

  return {
    timeFormart: computed(() =>
      [Math.floor(time.value / 3600), Math.floor(time.value / 60) % 60, time.value % 60].map(formatDisplayTime).join(':'),
    ),
    stopTimer,
    initTimer(seconds: number): void {
      stopTimer();
      time.value = Math.max(0, Math.trunc(seconds));
      timerId = setInterval(() => time.value++, 1000);
    },
  };
}
