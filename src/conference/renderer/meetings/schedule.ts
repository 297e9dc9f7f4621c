import { i18n } from '@/langs';
import {
  CONF_CREATE_TYPE,
  JOIN_TYPE,
  type ConferenceInfo,
  type ConfParticipant,
  type Flag,
} from '@/platform/media/renderer/conference';
import { addDays } from '@/ui/dateTime/days';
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

const YEAR = 364;

/** The first and the last day on which a new meeting can begin, as the zone has them. */
export function plannableDays(zone: string): [first: string, last: string] {
  const today = clockTime(Date.now(), zone).date;
  return [today, addDays(today, YEAR)];
}

/** Milliseconds that the person may need for the last click. */
const PATIENCE = 5_000;

/** What keeps a meeting from being sent. */
export interface ScheduleFault {
  text: string;
  /** Where it can be mended. */
  field?: 'start' | 'duration';
}

/**
 * `planned`: when a meeting that is only changed was to begin. It may have begun already, as long as it isn't over: it would be
 * gone from all lists.
 */
export function verifyConfInfo({ topic, startTime, duration, timeZone }: MeetingPlan, planned?: number): ScheduleFault | undefined {
  if (!getConfAccessToken()) return { text: i18n.t('CONFERENCE_MODULE.CONF_FAIL_GET_USER_INFO') };
  if (!topic) return { text: i18n.t('CONFERENCE_MODULE.CONF_FILL_MEETING_TITLE') };
  const isTooLate = startTime !== planned && clockTime(startTime, timeZone).date > plannableDays(timeZone)[1];
  if (Number.isNaN(startTime) || isTooLate) return { text: i18n.t('CONFERENCE_MODULE.CONF_SELECT_MEETING_START_TIME'), field: 'start' };
  const isTooEarly = planned === undefined ? startTime < Date.now() - PATIENCE : startTime + Math.max(duration, 1) * MINUTE <= Date.now();
  if (isTooEarly) return { text: i18n.t('CONFERENCE_MODULE.CONF_START_TIME_TOO_EARLIER_TIPS'), field: 'start' };
  return duration ? undefined : { text: i18n.t('CONFERENCE_MODULE.CONF_TIME_IS_ZERO_TIPS'), field: 'duration' };
}
