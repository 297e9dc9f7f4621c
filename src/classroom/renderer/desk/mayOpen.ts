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

const isEarly = (startTime: string | number, minutes: number, now = Date.now()) =>
  new Date(startTime).getTime() - now > minutes * MINUTE;

/** For a lesson that starts then: from when on it is open, if it is too early. */
export function earlyNotice(startTime: string | number): string | undefined {
  const minutes = configStore().getItem('my.classroomCommonConfig')?.earlyEnterMaxTime;
  if (minutes === undefined || !isEarly(startTime, minutes)) return undefined;
  return selectPluralMessage('KVT_Teacher_CurrentTimeNotInBeginClassTime', [minutes]);
}

/** The same for one of today's lessons, which says itself how early it can be entered. */
export function earlyNoticeToday(startTime: string | number, minutes: number | undefined): string | undefined {
  if (!minutes || !isEarly(startTime, minutes)) return undefined;
  return selectPluralMessage('OV_Desk_CurrentTimeNotInBeginClassTime', [minutes]);
}

/** Of the service's next lessons: one that begins before midnight here, or can be entered already. */
export const isForToday = ({ startTime, earlyEnterMaxTime }: Pick<DeskScheduleItem, 'startTime' | 'earlyEnterMaxTime'>, now: number) =>
  new Date(startTime).getTime() < new Date(now).setHours(24, 0, 0, 0) || !isEarly(startTime, earlyEnterMaxTime || Infinity, now);
