import { ElMessage } from 'element-plus';
import 'element-plus/es/components/message/style/css';
import { i18n } from '@/langs';
import { ask } from '@/ui/ask';
import { toast } from '@/ui/toast';

/** Pixels. */
const ABOVE_EDGE = 96;

/** A short message near the lower edge of the window. */
export function bottomMessage(message: string, duration = 3000): void {
  ElMessage.closeAll();
  ElMessage({ message, type: 'error', duration, placement: 'bottom', offset: ABOVE_EDGE });
}

/** Tells that something has failed, by the key of the text. */
export const tellError = (text: string) => toast(i18n.t(text), 'error');

export const tellOffline = () => tellError('KVT_Liveportal_WinOfflineRetryDesc');

/** An application's step has ended without success: no answer came, or the service has refused. */
export function tellFailure(answer: unknown): void {
  if (answer) tellError('KVT_Liveportal_Application_QueryAdmissionFailed');
  else tellOffline();
}

/** Before something is given up that nobody else has. True to go on. */
export const askToDiscard = () =>
  ask({
    text: i18n.t('KVT_Class_Draft_No_Save'),
    yes: i18n.t('KVT_Liveportal_Confirm'),
    no: i18n.t('KVT_Button_Cancel'),
  });
