import { onScopeDispose, ref } from 'vue';
import { i18n } from '@/langs';
import { formatDisplayTime, handleNumberLocale } from '@/langs/digits';
import { ConferenceConstants } from '../../common/constants';

/** "00:09:05"; in Arabic without the leading zeros. */
function clockOf(milliseconds: number): string {
  const seconds = Math.floor(milliseconds / 1000);
  return [seconds / 3600, (seconds / 60) % 60, seconds % 60]
    .map((part) => (i18n.isArabLanguage() ? handleNumberLocale(Math.floor(part)) : formatDisplayTime(Math.floor(part))))
    .join(':');
}

/** The time since the component is there. */
export function useClock() {
  const start = performance.now();
  const time = ref('');
  const timer = setInterval(() => (time.value = clockOf(performance.now() - start)), ConferenceConstants.TIMER_INTERVAL_1000_MS);
  onScopeDispose(() => clearInterval(timer));
  return time;
}
