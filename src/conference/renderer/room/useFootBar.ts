import { onScopeDispose, ref } from 'vue';
import { ConferenceConstants } from '../../common/constants';

/** The tool bar goes when the mouse rests, but not while it rests on the bar. */
export function useFootBar() {
  const isShowFootBar = ref(true);
  let timer: ReturnType<typeof setTimeout> | undefined;
  const keepFootBar = () => clearTimeout(timer);
  const showFootBar = () => {
    keepFootBar();
    isShowFootBar.value = true;
    timer = setTimeout(() => (isShowFootBar.value = false), ConferenceConstants.TIMER_INTERVAL_3000_MS);
  };
  showFootBar();
  onScopeDispose(keepFootBar);
  return { isShowFootBar, showFootBar, keepFootBar };
}
