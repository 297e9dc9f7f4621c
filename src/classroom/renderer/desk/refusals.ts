import { inject, nextTick, ref, watch } from 'vue';
import { eventBus } from '@/framework/renderer';
import { i18n } from '@/langs';
import { CLASS_CODE, RESULT_CODE, type Answer } from '../../common/records';
import { tellError, tellOffline } from '../components/tell';
import { classroomEventBus } from '../server/eventBus';
import { useClassroomStore } from '../server/store';
import { TUTOR_PAGE } from './home/teacherGate';

/**
 * For what only tutors may do: tells whoever the service has refused because they may not teach now, and shows what they can
 * do. False for any other code.
 */
export function useTutorRefusal(): (code: number | undefined) => boolean {
  const showTutorPage = inject(TUTOR_PAGE)!;
  return (code) => {
    switch (Number(code)) {
      case RESULT_CODE.NOT_APPROVED:
        // Every request that is refused so leads there by itself.
        return true;
      case CLASS_CODE.NO_CERTIFICATE:
        eventBus.emit('supplement-info');
        return true;
      case CLASS_CODE.UNDER_REVIEW:
        showTutorPage('SettleInApplying');
        return true;
      case CLASS_CODE.TRIAL_OVER:
        showTutorPage('SettleInTrail', true);
        return true;
      case RESULT_CODE.TUTOR_INACTIVE:
        tellError('KVT_Teacher_Deactivate');
        return true;
      default:
        return false;
    }
  };
}

const NAME_REFUSED: readonly number[] = [RESULT_CODE.NAME_REFUSED, CLASS_CODE.NAME_REFUSED];
const LIMITS: readonly number[] = [RESULT_CODE.LIMIT_REACHED, CLASS_CODE.LIMIT_REACHED, CLASS_CODE.TOO_MANY];

/** With another name it may still be made. */
export const isNameRefused = (answer: Answer | undefined) => NAME_REFUSED.includes(Number(answer?.result.resultCode));

/** For a form with a name: what the service has against it. `limit` is the text for too many of the kind. */
export function useRefusals(name: () => string, limit: string) {
  const store = useClassroomStore();
  /** Stands under the name until that changes. */
  const nameError = ref('');
  watch(name, () => (nameError.value = ''));
  const isTutorRefusal = useTutorRefusal();

  /** Says why nothing has come of it; `other` is the text where the service gives no reason. True for a reason of its own. */
  function tellWhy(answer: Answer | undefined, other: string): boolean {
    const code = Number(answer?.result.resultCode);
    if (isNameRefused(answer)) {
      // The form's own check has taken the same text away since, and shows it again only as a new one.
      nameError.value = '';
      void nextTick(() => (nameError.value = i18n.t('KVT_Liveportal_Invalid_Name')));
    } else if (LIMITS.includes(code)) tellError(limit);
    else if (code === RESULT_CODE.COURSE_GONE) {
      store.classBoxShow = true;
      classroomEventBus.emit('refresh-course-info');
    }
    // Every request that is refused so says it by itself.
    else if (code === CLASS_CODE.GONE) classroomEventBus.emit('change-unanswered');
    else if (!isTutorRefusal(code)) {
      if (answer) tellError(other);
      else tellOffline();
      return false;
    }
    return true;
  }

  return { nameError, tellWhy };
}
