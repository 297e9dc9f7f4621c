import { i18n } from '@/langs';
import { tell } from '@/ui/tell';

/** Tells something in the words of meetings. True when it was confirmed. */
export const showNote = (text: string, title = i18n.t('CONFERENCE_MODULE.CONF_MESSAGE')) =>
  tell(text, { title, button: i18n.t('CONFERENCE_MODULE.CONF_MEDIASDK_DIALOG_OK') });
