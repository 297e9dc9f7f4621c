import { onMounted, onScopeDispose, type Ref } from 'vue';
import { ConferenceConstants } from '../../common/constants';
import type { Stage } from './stage';

const { VIDEO_WINDOW_WIDTH, CONF_ANTI_SHAKE_DELAY_TIME } = ConferenceConstants;

/** The strip's page has as many people as there is room for; a moving edge has to rest first. */
export function useStripWidth(strip: Readonly<Ref<HTMLElement | null>>, stage: Stage): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const measure = () => (stage.pageSize = Math.max(1, Math.floor(strip.value!.clientWidth / VIDEO_WINDOW_WIDTH)));
  const observer = new ResizeObserver(() => {
    clearTimeout(timer);
    timer = setTimeout(measure, CONF_ANTI_SHAKE_DELAY_TIME);
  });
  onMounted(() => {
    measure();
    observer.observe(strip.value!);
  });
  onScopeDispose(() => {
    clearTimeout(timer);
    observer.disconnect();
  });
}
