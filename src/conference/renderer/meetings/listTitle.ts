import { i18n } from '@/langs';
import { handleNumberLocale } from '@/langs/digits';

/** Stands over the meetings, with their number if it is known. */
export function titleOf(count?: number): string {
  const title = i18n.t('CONFERENCE_MODULE.CONF_MEETING_SCHEDULE');
  return count === undefined ? title : i18n.t('OV_WithCount', [title, handleNumberLocale(count)]);
}
