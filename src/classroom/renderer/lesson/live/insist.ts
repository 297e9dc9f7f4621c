import type { WatchCallback } from 'vue';

/** Milliseconds until the second try; each later one takes twice as long, up to the longest. */
const PAUSE = 1000;
const LONGEST_PAUSE = 15_000;

/**
 * For what a lesson can't go on without: asks again and again until there is an answer, as long as one is wanted. Without any
 * the promise ends with nothing.
 */
export async function insist<Answer>(
  ask: () => Promise<Answer | undefined>,
  isWanted: () => boolean,
): Promise<Answer | undefined> {
  for (let pause = PAUSE; isWanted(); pause = Math.min(2 * pause, LONGEST_PAUSE)) {
    const answer = await ask().catch(() => undefined);
    if (answer !== undefined) return isWanted() ? answer : undefined;
    await new Promise((resolve) => setTimeout(resolve, pause));
  }
  return undefined;
}

/** For a watcher: whether its newest run is still this one. */
export function whileNewest(onCleanup: Parameters<WatchCallback>[2]): () => boolean {
  let isNewest = true;
  onCleanup(() => (isNewest = false));
  return () => isNewest;
}
