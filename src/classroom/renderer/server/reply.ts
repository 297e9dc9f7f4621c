import { computed, ref, shallowRef, watch } from 'vue';
import { turns } from '@/common/turns';
import { useAskAgain } from '@/ui/askAgain';
import { useInSight } from '@/ui/inSight';
import type { Answer } from '../../common/records';
import { onClassroomEvent } from './eventBus';
import { succeeded, troubleOf } from './secondTry';

/**
 * For a page that only shows what the service has. It is asked for at once, again until it comes, whenever the person comes back
 * to the page, and after a change without an answer. What has come stays until there is something newer.
 */
export function useReply<Reply extends Answer>(ask: () => Promise<Reply>) {
  const reply = shallowRef<Reply>();
  const fault = ref('');
  /** Why there is nothing to show, as the key of a text. */
  const trouble = computed(() => (reply.value ? '' : fault.value));
  const isInSight = useInSight();
  const begin = turns();

  async function load(): Promise<void> {
    const isCurrent = begin();
    const answer = await ask().catch(() => undefined);
    if (!isCurrent()) return;
    fault.value = troubleOf(answer);
    if (succeeded(answer)) reply.value = answer;
  }

  const look = () => void (isInSight.value && load());
  watch(isInSight, look, { immediate: true });
  onClassroomEvent('change-unanswered', look);
  useAskAgain(() => fault.value !== '', load);
  return { reply, trouble, load };
}
