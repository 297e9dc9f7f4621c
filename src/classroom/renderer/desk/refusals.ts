import { ref, watch } from 'vue';
import { i18n } from '@/langs';
import { RESULT_CODE, type Answer } from '../../common/records';
import { tellError, tellOffline } from '../components/tell';

/** For a form with a name: what the service has against it. `limit` is the text for too many of the kind. */
export function useRefusals(name: () => string, limit: string) {
  /** Stands under the name until that changes. */
  const nameError = ref('');
  watch(name, () => (nameError.value = ''));

  /** Says why nothing has come of it; `other` is the text where the service gives no reason. True for a reason of its own. */
  function tellWhy(answer: Answer | undefined, other: string): boolean {
    const code = Number(answer?.result.resultCode);
    if (code === RESULT_CODE.NAME_REFUSED) nameError.value = i18n.t('KVT_Liveportal_Invalid_Name');
    else if (code === RESULT_CODE.TUTOR_INACTIVE) tellError('KVT_Teacher_Deactivate');
    else if (code === RESULT_CODE.LIMIT_REACHED) tellError(limit);
    else {
      if (answer) tellError(other);
      else tellOffline();
      return false;
    }
    return true;
  }

  return { nameError, tellWhy };
}
