import { onMounted, onScopeDispose, onUpdated, type ShallowRef } from 'vue';

/** As near to the end as this, in pixels, the reader follows what comes. */
const AT_END = 20;

/** Keeps the reader of a list at its end while rows come and grow, until they scroll away from there. */
export function useEnd(scroller: Readonly<ShallowRef<HTMLElement | null>>, isAtFirst = false) {
  let lastTop = 0;

  const end = {
    isKept: isAtFirst,
    keep(): void {
      end.isKept = true;
      stay();
    },
    noteScroll({ currentTarget }: Event): void {
      const { scrollTop, scrollHeight, clientHeight } = currentTarget as HTMLElement;
      if (scrollHeight - scrollTop - clientHeight <= AT_END) end.isKept = true;
      else if (scrollTop < lastTop) end.isKept = false;
      lastTop = scrollTop;
    },
  };

  function stay(): void {
    if (end.isKept && scroller.value) scroller.value.scrollTop = scroller.value.scrollHeight;
  }
  onUpdated(stay);
  // What stands below may take room, and give it back.
  const size = new ResizeObserver(stay);
  onMounted(() => size.observe(scroller.value!));
  onScopeDispose(() => size.disconnect());
  return end;
}
