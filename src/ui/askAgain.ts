import { onScopeDispose } from 'vue';
import { useInSight } from './inSight';

/** Milliseconds. */
const PAUSE = 5_000;

/**
 * For what a page has to have from a server: as long as it is missing, the page asks for it again by itself, at once when
 * the network is back, and not while nobody looks at it.
 */
export function useAskAgain(isMissing: () => boolean, ask: () => Promise<unknown>): void {
  const isInSight = useInSight();
  let isAsking = false;

  async function again(): Promise<void> {
    if (isAsking || !isInSight.value || !isMissing()) return;
    isAsking = true;
    await ask().finally(() => (isAsking = false));
  }

  const timer = setInterval(() => void again(), PAUSE);
  addEventListener('online', again);
  onScopeDispose(() => {
    clearInterval(timer);
    removeEventListener('online', again);
  });
}
