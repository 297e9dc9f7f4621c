import { reactive } from 'vue';

/** For a button that shows that its press counts: `isWaiting` until what it has begun is done, where that waits for an answer. */
export function usePress<Given extends unknown[]>(work: (...given: Given) => unknown) {
  let running = 0;
  const press = reactive({
    isWaiting: false,
    async run(...given: Given): Promise<void> {
      running++;
      press.isWaiting = true;
      try {
        await work(...given);
      } finally {
        running--;
        press.isWaiting = running > 0;
      }
    },
  });
  return press;
}
