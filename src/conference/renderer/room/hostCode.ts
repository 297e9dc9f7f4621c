import { i18n } from '@/langs';
import { toast } from '@/ui/toast';

/** Whether this can be a host's code. The person reads why it can't. */
export function joinCodeValid(code: string): boolean {
  if (!code) toast(i18n.t('CONFERENCE_MODULE.CONF_REQUEST_CHAIRMAN_PWD_HINT_TOAST'), 'warning');
  else if (/\D/.test(code)) toast(i18n.t('CONFERENCE_MODULE.CONF_INPUT_ONLY_NUMBER'), 'warning');
  else return true;
  return false;
}
