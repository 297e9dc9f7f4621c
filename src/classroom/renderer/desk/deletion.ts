import { ref } from 'vue';
import { i18n } from '@/langs';
import { usePageTurns } from '@/ui/pageTurns';
import { toast } from '@/ui/toast';
import { RESULT_CODE, type Answer } from '../../common/records';
import { tellOffline } from '../components/tell';
import { classroomEventBus } from '../server/eventBus';

interface DeletionParts {
  request(): Promise<Answer>;
  /** Without an answer it may be gone all the same. */
  lookAgain(): Promise<unknown>;
  tellRefusal(code: number): void;
  /** It is gone, and the person has been told. `isThere`: they are still where they have deleted it. */
  leave(isThere: boolean): void;
}

/** For the page of a course or lesson that can be deleted there. */
export function useDeletion({ request, lookAgain, tellRefusal, leave }: DeletionParts) {
  const isDeleting = ref(false);
  const begin = usePageTurns();

  async function remove(): Promise<void> {
    if (isDeleting.value) return;
    isDeleting.value = true;
    const isCurrent = begin();
    const answer = await request().catch(() => undefined);
    isDeleting.value = false;
    const code = Number(answer?.result.resultCode);
    if (!answer) {
      tellOffline();
      if (isCurrent()) await lookAgain();
      else classroomEventBus.emit('change-unanswered');
    } else if (code === RESULT_CODE.OK || code === RESULT_CODE.COURSE_GONE) {
      deleted(isCurrent());
    } else {
      tellRefusal(code);
    }
  }

  /** Also for a page that finds it gone after an answer was lost. */
  function deleted(isThere = false): void {
    toast(i18n.t('KVT_Normal_Delete_Success'), 'success');
    leave(isThere);
  }

  return { isDeleting, remove, deleted };
}
