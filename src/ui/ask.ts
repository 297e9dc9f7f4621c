import { ElMessageBox } from 'element-plus';
import { i18n } from '@/langs';

interface Question {
  title?: string;
  text: string;
  /** What the buttons do, in a word each: "Delete" says more than "OK". */
  yes?: string;
  no?: string;
  isDangerous?: boolean;
}

/** Asks before something is done that can't be taken back. True to go on. */
export async function ask({ title, text, yes = i18n.t('OV_Confirm'), no = i18n.t('OV_Protocol_Cancel'), isDangerous }: Question): Promise<boolean> {
  try {
    await ElMessageBox({
      title,
      message: text,
      confirmButtonText: i18n.upperCase(yes),
      confirmButtonType: isDangerous ? 'danger' : 'primary',
      cancelButtonText: i18n.upperCase(no),
      showCancelButton: true,
      showClose: false,
      closeOnClickModal: false,
      // The key that has opened the question must not answer it, too.
      autofocus: false,
    });
    return true;
  } catch {
    return false;
  }
}
