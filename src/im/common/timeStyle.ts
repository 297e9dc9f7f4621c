import { i18n } from '@/langs';

const midnight = (date: Date, days = 0) => new Date(date.getFullYear(), date.getMonth(), date.getDate() + days).getTime();

/** When a conversation's last message came, as short as it can be said. Empty for a later day of this year. */
export function getTimeStyle(time: number, now = new Date()): string {
  const date = new Date(time);
  const day = `${date.getMonth() + 1}/${date.getDate()}`;
  if (date.getFullYear() !== now.getFullYear()) return `${date.getFullYear()}/${day}`;
  if (midnight(date) === midnight(now)) return `${date.getHours()}:${String(date.getMinutes()).padStart(2, '0')}`;
  if (midnight(date) === midnight(now, -1)) return i18n.t('IM_MODULE.OV_Yestoday');
  return time < now.getTime() ? day : '';
}
