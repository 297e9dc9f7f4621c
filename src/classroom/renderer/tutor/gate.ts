import { TeacherType } from '../../common/classroomEnums';
import type { TeacherStatus } from '../../common/records';

/** A page of the dialog in which somebody becomes a tutor. */
export type SettleInPage =
  | 'SettleInTrail'
  | 'SettleInApplying'
  | 'SettleInFailed'
  | 'SettleInStop'
  | 'SignAgreement'
  | 'SettleInStep';

/**
 * Where somebody with this status goes who wants to teach: on ("pass"), to a page, into the full certification ("apply"),
 * or to the page that tells of the trial's end ("overrun"). Nothing for a status that makes no sense. `fromTrial`: a tutor on
 * trial wants to be certified.
 */
export function gateWay(
  { approveStatus, trialStatus, enableStatus }: TeacherStatus,
  fromTrial: boolean,
): SettleInPage | 'pass' | 'apply' | 'overrun' | undefined {
  if (approveStatus === -1) return trialStatus === TeacherType.TRIAL ? 'overrun' : 'SettleInTrail';
  if (approveStatus === 2) return 'SettleInApplying';
  if (approveStatus === 0) return 'SettleInFailed';
  if (approveStatus === 1 && enableStatus === 0) return 'SettleInStop';
  if (enableStatus === 2) return 'SettleInTrail';
  if (approveStatus !== 1 || enableStatus !== 1) return undefined;
  return fromTrial && trialStatus === TeacherType.TRIAL ? 'apply' : 'pass';
}
