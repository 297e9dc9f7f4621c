import { LIVE_ACTIVITY } from '@/common/liveActivity';
import { configStore, stateStore } from '@/framework/renderer';
import { i18n } from '@/langs';
import { selectPluralMessage } from '@/langs/plural';
import { toast } from '@/ui/toast';
import type { CommonConfig } from '../server/api/others';
import type { DeskScheduleItem } from './tab/deskLayout';

declare module '@/framework/common/stores' {
  interface ConfigValues {
    'my.classroomCommonConfig': CommonConfig;
  }
}

const MINUTE = 60_000;

/** True while a meeting runs, of which the person is told then: nobody takes part in two things at once. */
export function isInOtherChannel(): boolean {
  const activity = stateStore().getItem(LIVE_ACTIVITY);
  if (!activity || activity === 'classroom') return false;
  toast(i18n.t('KVT_Liveportal_multimediaInProgress'));
  return true;
}

export const isEarly = (startTime: string | number, minutes: number, now = Date.now()) =>
  new Date(startTime).getTime() - now > minutes * MINUTE;

/** Minutes before their start from which lessons are open; at any time while that isn't known. */
export const earlyEntry = () => configStore().getItem('my.classroomCommonConfig')?.earlyEnterMaxTime ?? Infinity;

/** True when it is too early for a lesson that starts then; the person is told from when on it is open. */
export function isEnterClassEarly(startTime: string | number): boolean {
  const minutes = earlyEntry();
  if (!isEarly(startTime, minutes)) return false;
  toast(selectPluralMessage('KVT_Teacher_CurrentTimeNotInBeginClassTime', [minutes]));
  return true;
}

/** The same for one of today's lessons, which says itself how early it can be entered. */
export function isBeforeEntry(startTime: string | number, minutes: number | undefined): boolean {
  if (!minutes || !isEarly(startTime, minutes)) return false;
  toast(selectPluralMessage('OV_Desk_CurrentTimeNotInBeginClassTime', [minutes]));
  return true;
}

/** Of the service's next lessons: one that begins before midnight here, or can be entered already. */
export const isForToday = ({ startTime, earlyEnterMaxTime }: Pick<DeskScheduleItem, 'startTime' | 'earlyEnterMaxTime'>, now: number) =>
  new Date(startTime).getTime() < new Date(now).setHours(24, 0, 0, 0) || !isEarly(startTime, earlyEnterMaxTime || Infinity, now);
