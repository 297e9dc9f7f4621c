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

  /** Rows of the drawing that is going on. */
  let drawn: HTMLElement[] = [];
  function update(): void {
    const rows = drawn;
    drawn = [];
    for (const row of rows) virtualizer.measureElement(row);
    virtualizer._willUpdate();
  }
  onMounted(update);
  onUpdated(update);

  return {
    virtualizer,
    /**
     * The `ref` of each row whose height isn't known. They are measured together once all are there: one by one, each would
     * have the whole page laid out anew. It is one function for all rows: another one would be another look at each of
     * them, whenever one changes.
     */
    measure(row: unknown): void {
      if (row) drawn.push(row as HTMLElement);
      else virtualizer.measureElement(null);
    },
    rows: computed(() => (changes.value < 0 ? [] : virtualizer.getVirtualItems())),
    height: computed(() => (changes.value < 0 ? 0 : virtualizer.getTotalSize())),
  };
}
