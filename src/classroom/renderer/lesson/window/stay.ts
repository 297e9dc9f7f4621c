import { onScopeDispose, watch } from 'vue';
import { runtime } from '@/platform/runtime/renderer';
import { CLASSROOM_EVENTS } from '../../../common/messages';
import { classroomReporter } from '../../server/reports';
import { useClassroomStore } from '../../server/store';

/**
 * Reports the person's stay in the lesson once, whichever way it ends: by the answer, or by itself where the window closes
 * without a word from its page, as after a sign-out.
 */
export function createStay(isLive: () => boolean, reportMore: (roomId: string) => void = () => undefined): () => void {
  const store = useClassroomStore();
  let enteredAt: number | undefined;
  watch(isLive, (isNow) => isNow && (enteredAt = Date.now()), { flush: 'sync' });

  function report(): void {
    if (enteredAt === undefined) return;
    const roomId = store.roomId ?? '';
    classroomReporter.reportOutLive(roomId, (Date.now() - enteredAt) / 1000, store.totals);
    classroomReporter.reportManyPeopleWheat(store.manyLineOperModel, roomId);
    reportMore(roomId);
    enteredAt = undefined;
  }
  onScopeDispose(runtime.on(CLASSROOM_EVENTS.CLOSING, report));
  return report;
}
