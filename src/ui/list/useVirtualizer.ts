import {
  elementScroll,
  observeElementOffset,
  observeElementRect,
  Virtualizer,
  type VirtualizerOptions,
} from '@tanstack/virtual-core';
import { computed, onMounted, onScopeDispose, onUpdated, shallowRef, watch } from 'vue';

type Options = VirtualizerOptions<HTMLElement, HTMLElement, string>;
type Given = Omit<Options, 'observeElementRect' | 'observeElementOffset' | 'scrollToFn' | 'onChange'>;

/**
 * Says which rows of a long list are to be drawn, and where. The scroll position follows the rows after they have been drawn
 * and before they are seen: where the reader is, nothing moves.
 */
export function useVirtualizer(options: () => Given) {
  const changes = shallowRef(0);
  const whole = (): Options => ({
    observeElementRect,
    observeElementOffset,
    scrollToFn: elementScroll,
    onChange: () => void changes.value++,
    ...options(),
  });
  const virtualizer = new Virtualizer(whole());

  watch(whole, (next) => {
    virtualizer.setOptions(next);
    changes.value++;
  });
  onScopeDispose(virtualizer._didMount());
  onMounted(virtualizer._willUpdate);
  onUpdated(virtualizer._willUpdate);

  return {
    virtualizer,
    rows: computed(() => (changes.value < 0 ? [] : virtualizer.getVirtualItems())),
    height: computed(() => (changes.value < 0 ? 0 : virtualizer.getTotalSize())),
  };
}
