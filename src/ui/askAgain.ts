import { computed, onScopeDispose, ref, watch } from 'vue';
import { useInSight } from './inSight';

/** Milliseconds until the first try; each later one takes twice as long, up to the longest. */
const PAUSE = 5_000;
const LONGEST_PAUSE = 60_000;

/**
 * For what a page has to have from a server: as long as it is missing, the page asks for it again by itself, at once when
 * the network is back, and not while nobody looks at it. What was refused, and not lost, is soon asked for rarely only.
 */
export function useAskAgain(isMissing: () => boolean, ask: () => Promise<unknown>): void {
  const isInSight = useInSight();
  const isOver = ref(false);
  const isWanted = computed(() => !isOver.value && isInSight.value && isMissing());
  let pause = PAUSE;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isAsking = false;

  async function again(): Promise<void> {
    if (isAsking || !isWanted.value) return;
    clearTimeout(timer);
    isAsking = true;
    try {
      await ask();
    } finally {
      isAsking = false;
      wait();
    }
  }

  function wait(): void {
    clearTimeout(timer);
    if (isAsking || !isWanted.value) return;
    timer = setTimeout(() => void again(), pause);
    pause = Math.min(2 * pause, LONGEST_PAUSE);
  }

  function online(): void {
    pause = PAUSE;
    void again();
  }

  watch(
    isWanted,
    () => {
      pause = PAUSE;
      wait();
    },
    { immediate: true },
  );
  addEventListener('online', online);
  onScopeDispose(() => {
    isOver.value = true;
    clearTimeout(timer);
    removeEventListener('online', online);
  });
}
