import { ElMessageBox } from 'element-plus';
import { i18n } from '@/langs';

/** Tells something that the person has to read. Ends when it was read: true with the button, false when it was closed otherwise. */
export async function showNote(text: string, title = i18n.t('CONFERENCE_MODULE.CONF_MESSAGE')): Promise<boolean> {
  const note = ElMessageBox({
    title,
    message: text,
    confirmButtonText: i18n.upperCase(i18n.t('CONFERENCE_MODULE.CONF_MEDIASDK_DIALOG_OK')),
    closeOnClickModal: false,
  });
  return note.then(
    () => true,
    () => false,
  );
}
