import { ElMessageBox } from 'element-plus';
import { i18n } from '@/langs';

/** Tells something that the person has to read. Ends when it was read. */
export async function showNote(text: string): Promise<void> {
  await ElMessageBox({
    title: i18n.t('CONFERENCE_MODULE.CONF_MESSAGE'),
    message: text,
    confirmButtonText: i18n.upperCase(i18n.t('CONFERENCE_MODULE.CONF_MEDIASDK_DIALOG_OK')),
    closeOnClickModal: false,
  }).catch(() => undefined);
}
