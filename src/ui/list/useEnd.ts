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
      const below = scrollHeight - scrollTop - clientHeight;
      // A finger leaves the end by a few pixels at a time. Where there is nothing below, the list has become shorter.
      if (scrollTop < lastTop && below > 1) end.isKept = false;
      else if (below <= AT_END) end.isKept = true;
      lastTop = scrollTop;
    },
  };

  function stay(): void {
    if (end.isKept && scroller.value) scroller.value.scrollTop = scroller.value.scrollHeight;
  }
  onUpdated(stay);
  // What stands below may take room, and give it back.
  const size = new ResizeObserver(stay);
  onMounted(() => {
    size.observe(scroller.value!);
    scroller.value!.addEventListener('scrollend', end.noteScroll);
  });
  onScopeDispose(() => size.disconnect());
  return end;
}
