import { ref, type Ref } from 'vue';
import { useAskAgain } from '@/ui/askAgain';
import { useImsnsStore } from '../store';

/** Fetches a list for its page, until there is an answer. True so long: one that is empty may not be. */
export function useComing(fetch: () => Promise<unknown>): Readonly<Ref<boolean>> {
  const store = useImsnsStore();
  const isComing = ref(true);
  const ask = async (isAgain: boolean) => void (isComing.value = !(await store.hasFetched(fetch, isAgain)));
  useAskAgain(() => isComing.value, () => ask(true));
  void ask(false);
  return isComing;
}
