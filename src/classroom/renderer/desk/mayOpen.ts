import { LIVE_ACTIVITY } from '@/common/liveActivity';
import { configStore, stateStore } from '@/framework/renderer';
import { i18n } from '@/langs';
import { selectPluralMessage } from '@/langs/plural';
import { toast } from '@/ui/toast';
import type { CommonConfig } from '../server/api/others';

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

const isEarly = (startTime: string | number, minutes: number) => new Date(startTime).getTime() - Date.now() > minutes * MINUTE;

/** True when it is too early for a lesson that starts then; the person is told from when on it is open. */
export function isEnterClassEarly(startTime: string | number): boolean {
  const minutes = configStore().getItem('my.classroomCommonConfig')?.earlyEnterMaxTime;
  if (minutes === undefined || !isEarly(startTime, minutes)) return false;
  toast(selectPluralMessage('KVT_Teacher_CurrentTimeNotInBeginClassTime', [minutes]));
  return true;
}

/** The same for one of today's lessons, which says itself how early it can be entered. */
export function isBeforeEntry(startTime: string | number, minutes: number | undefined): boolean {
  if (!minutes || !isEarly(startTime, minutes)) return false;
  toast(selectPluralMessage('OV_Desk_CurrentTimeNotInBeginClassTime', [minutes]));
  return true;
}
