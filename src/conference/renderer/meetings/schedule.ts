import { i18n } from '@/langs';
import {
  CONF_CREATE_TYPE,
  JOIN_TYPE,
  type ConferenceInfo,
  type ConfParticipant,
  type Flag,
} from '@/platform/media/renderer/conference';
import { getConfAccessToken, getConfUserInfo, getUserId } from '../util';
import type { MeetingPlan } from './conferenceService';
import { clockTime, getLocalZone, instantOf, MINUTE, nextQuarter, type ClockTime } from './times';

/** What the forms for a planned meeting hold. */
export interface Schedule extends ClockTime {
  topic: string;
  durationH: number;
  durationM: number;
  /** Begins with the zone. Empty until one was picked: the computer's, as it is on the chosen day. */
  timeZone: string;
  mediaType: Flag;
  joinType: MeetingPlan['joinType'];
  /** Without the person. */
  participants: ConfParticipant[];
}

/** What a meeting is called when its host says nothing else. Empty for somebody without a name. */
export function proposedTopic(): string {
  const { nickName } = getConfUserInfo();
  return nickName ? i18n.t('CONFERENCE_MODULE.CONF_THEME_DEFAULT', [nickName]) : '';
}

export const newSchedule = (): Schedule => ({
  ...nextQuarter(),
  topic: '',
  durationH: 1,
  durationM: 0,
  timeZone: '',
  mediaType: 0,
  joinType: JOIN_TYPE.PRIVATE,
  participants: [],
});

export function reBuildConfInfo({ startTime, endTime, participants, conferenceSettings }: ConferenceInfo): Schedule {
  const { topic, timeZone, mediaType, joinType } = conferenceSettings;
  const minutes = Math.round((endTime - startTime) / MINUTE);
  const start = clockTime(startTime, timeZone);
  // The computer's own zone on that day is none that anybody has picked: on another day it may be another one.
  const isPicked = timeZone !== getLocalZone(startTime) || instantOf(start) !== startTime;
  return {
    ...start,
    topic,
    durationH: Math.trunc(minutes / 60),
    durationM: minutes % 60,
    timeZone: isPicked ? timeZone : '',
    mediaType,
    joinType,
    participants: participants.filter(({ userId }) => userId !== getUserId()),
  };
}

/** Without a day, the computer's zone is that of today. */
export const zoneOf = (schedule: Schedule): string =>
  schedule.timeZone.slice(0, 9) || getLocalZone(instantOf(schedule) || undefined);

export function planOf(schedule: Schedule): MeetingPlan {
  const { durationH, durationM, mediaType, joinType, participants } = schedule;
  return {
    topic: schedule.topic,
    startTime: instantOf(schedule, schedule.timeZone),
    duration: 60 * durationH + durationM,
    timeZone: zoneOf(schedule),
    mediaType,
    joinType,
    type: CONF_CREATE_TYPE.SCHEDULE_CONF,
    participants,
  };
}

/** Milliseconds that the person may need for the last click. */
const PATIENCE = 5_000;

/** What keeps a meeting from being sent. */
export interface ScheduleFault {
  text: string;
  /** Where it can be mended. */
  field?: 'start' | 'duration';
}

/** One that is only changed may have begun already, as long as it isn't over: it would be gone from all lists. */
export function verifyConfInfo({ topic, startTime, duration }: MeetingPlan, isNew: boolean): ScheduleFault | undefined {
  if (!getConfAccessToken()) return { text: i18n.t('CONFERENCE_MODULE.CONF_FAIL_GET_USER_INFO') };
  if (!topic) return { text: i18n.t('CONFERENCE_MODULE.CONF_FILL_MEETING_TITLE') };
  if (Number.isNaN(startTime)) return { text: i18n.t('CONFERENCE_MODULE.CONF_SELECT_MEETING_START_TIME'), field: 'start' };
  const isTooEarly = isNew ? startTime < Date.now() - PATIENCE : startTime + Math.max(duration, 1) * MINUTE <= Date.now();
  if (isTooEarly) return { text: i18n.t('CONFERENCE_MODULE.CONF_START_TIME_TOO_EARLIER_TIPS'), field: 'start' };
  return duration ? undefined : { text: i18n.t('CONFERENCE_MODULE.CONF_TIME_IS_ZERO_TIPS'), field: 'duration' };
}
