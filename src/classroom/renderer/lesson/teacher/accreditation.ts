import { ref } from 'vue';
import { i18n } from '@/langs';
import { runtime } from '@/platform/runtime/renderer';
import { toast } from '@/ui/toast';
import { DESK_EVENTS } from '../../../common/messages';
import { RESULT_CODE, type TeacherStatus } from '../../../common/records';
import { tellError, tellOffline } from '../../components/tell';
import { api } from '../../server/api';

const ON_TRIAL = 1;
const UNDER_REVIEW = 2;

/** Tutors on trial have a way to becoming tutors for good at hand. */
export function createAccreditation() {
  const isGoVerifyButton = ref(false);

  return {
    isGoVerifyButton,

    showFor({ trialStatus }: TeacherStatus): void {
      isGoVerifyButton.value = trialStatus === ON_TRIAL;
    },

    /** Something may have been decided meanwhile. */
    async handleGoVerify(): Promise<void> {
      const teacher = await api.getTeacher().catch(() => undefined);
      if (!teacher) return tellOffline();
      const { result, approveStatus, trialStatus, enableStatus } = teacher;
      const isApplied = approveStatus === 1 || approveStatus === UNDER_REVIEW;
      if (result.resultCode !== RESULT_CODE.OK) {
        tellError('KVT_Liveportal_stuOpeErrorTips');
      } else if (isApplied && enableStatus === 1 && trialStatus !== ON_TRIAL) {
        isGoVerifyButton.value = false;
        toast(i18n.t(approveStatus === 1 ? 'KVT_Settle_In_Approved' : 'KVT_Liveportal_Application_AdmissionReview'));
      } else {
        // The main window has a page for each of the others.
        runtime.send(DESK_EVENTS.START_VERIFICATION);
      }
    },
  };
}
