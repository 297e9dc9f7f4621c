import { eventBus } from '@/framework/renderer';
import { i18n } from '@/langs';
import {
  CONF_CREATE_TYPE,
  Constants,
  JsSdkBiReport,
  JOIN_TYPE,
  type ConferenceInfo,
  type ConferenceSettings,
  type ConfCreateRequest,
  type ConfParticipant,
  type ConfResponse,
} from '@/platform/media/renderer/conference';
import { submissions } from '@/renderer/submissions';
import { ask } from '../ask';
import type { ConfConfig } from '../confConfig';
import { getConfSiteId, getConfUserInfo, getUserId } from '../util';
import { MINUTE } from './times';

/** What the person says of a new meeting. */
export interface MeetingPlan extends Pick<ConferenceSettings, 'topic' | 'timeZone' | 'joinType' | 'type' | 'mediaType'> {
  startTime: number;
  /** Minutes. */
  duration: number;
  /** Besides the person. */
  participants: ConfParticipant[];
}

/** Without a start it begins at once. */
type NewMeeting = Omit<MeetingPlan, 'startTime'> & Partial<Pick<MeetingPlan, 'startTime'>>;

type MeetingAnswer = Promise<ConfResponse<{ conferenceInfo: ConferenceInfo }>>;

/** Milliseconds before its start from which on a meeting can be joined. */
function leadTime({ serverProfile, localProfile }: ConfConfig): number {
  return (serverProfile.aheadJoinTime || localProfile.aheadJoinTime) * MINUTE - 20_000;
}

/**
 * It is too early to join the meeting; until then its host may change it. This computer's clock says nothing of a meeting in
 * which people are, or that began at once.
 */
export const isModifiable = ({ conferenceState, conferenceSettings, startTime }: ConferenceInfo, confConfig: ConfConfig): boolean =>
  !conferenceState && conferenceSettings.type !== CONF_CREATE_TYPE.INSTANT_CONF && Date.now() < startTime - leadTime(confConfig);

/** A meeting lasts as long as people are in it. */
const isOver = ({ conferenceState, endTime }: ConferenceInfo): boolean => !conferenceState && endTime <= Date.now();

function buildConfInfo({ startTime = Date.now(), duration }: NewMeeting) {
  const userId = getUserId();
  return {
    ownerNickname: userId,
    startTime,
    duration,
    chairmanId: userId,
    chairmanNickname: getConfUserInfo().nickName || i18n.t('CONFERENCE_MODULE.CONF_IS_CHAIRMAN'),
  };
}

function buildConfSettings({ topic, timeZone, joinType, type, mediaType }: NewMeeting): ConferenceSettings {
  return {
    waitingRoomState: joinType === JOIN_TYPE.OPEN ? 1 : 0,
    topic,
    timeZone,
    joinType,
    type,
    mediaType,
    micState: 1,
    cameraState: 1,
    joinBeforeChairman: 0,
  };
}

/** The person comes first. Of people of another site nothing but their ids is sent. */
function buildConfParticipants(invited: readonly ConfParticipant[]): ConfParticipant[] {
  const { userId = '', nickName = '', portraitIcon = '' } = getConfUserInfo();
  const siteId = getConfSiteId();
  const self = { userId, siteId, nickname: nickName, extensions: { head_imd: portraitIcon, username: nickName } };
  const others = invited.filter((each) => each.userId !== userId);
  return [self, ...others.map((each) => (each.siteId === siteId ? each : { ...each, nickname: null, extensions: {} }))];
}

function buildRequest(plan: NewMeeting): ConfCreateRequest {
  return {
    userId: getUserId(),
    ...buildConfInfo(plan),
    participants: buildConfParticipants(plan.participants),
    conferenceSettings: buildConfSettings(plan),
  };
}

/** For one form: a meeting that it sends again because no answer came is made once. */
export function newMeetings(): (plan: NewMeeting) => MeetingAnswer {
  const submit = submissions(({ result }: ConfResponse) => result !== undefined);
  return (plan) => submit(plan, ({ requestId }) => ask('createConference', { ...buildRequest(plan), requestId }));
}

export const updateConference = (conferenceId: string, plan: MeetingPlan): MeetingAnswer =>
  ask('updateConference', { conferenceId, ...buildRequest(plan) });

export const cancelConf = (conferenceId: string): Promise<ConfResponse> =>
  ask('removeConference', { userId: getUserId(), conferenceId, siteId: getConfSiteId() });

/** Tells the others of a meeting in their chats. */
export function sendInvitationMsg(participants: readonly ConfParticipant[]): void {
  const inviter = getUserId();
  const inviteMemberList = participants.map(({ userId }) => userId).filter((userId) => userId !== inviter);
  eventBus.emit('meeting-invite', { inviter, inviteMemberList });
  const { STAGE, CONF_INFO_KEYS } = Constants;
  JsSdkBiReport.getInstance().reportConferenceLog(STAGE.CONFERENCE_LOG_SEND_CONF_LINK, 0, CONF_INFO_KEYS.CREATED_CONF_INFO);
}

/** At most so many people are looked up at once. */
const BATCH = 100;

/** The people of a meeting with the names and pictures that its record lacks; those of other sites it only counts. */
export async function getGlobalUserInfo(conference: ConferenceInfo): Promise<ConfParticipant[]> {
  const { conferenceId, participants, conferenceSettings } = conference;
  const sites = new Map<string, string[]>();
  for (const { userId, siteId, extensions } of participants)
    if (siteId !== getConfSiteId() || !extensions.username || !extensions.head_imd)
      sites.set(siteId, [...(sites.get(siteId) ?? []), userId]);
  const queries = [...sites].flatMap(([targetUserSiteId, userIds]) =>
    Array.from({ length: Math.ceil(userIds.length / BATCH) }, (_, batch) => ({
      userId: getUserId(),
      siteId: getConfSiteId(),
      targetUserSiteId,
      queryUserIds: userIds.slice(batch * BATCH, (batch + 1) * BATCH),
      conferenceId,
      code: conferenceSettings.participantCode,
    })),
  );
  const answers = await Promise.all(queries.map((query) => ask('queryLocalUserInfo', query)));
  const found = new Map(answers.flatMap(({ result }) => result?.participants ?? []).map((each) => [each.userId, each.extensions]));
  return participants.map((each) => {
    const extensions = found.get(each.userId) ?? each.extensions;
    return { ...each, extensions, nickname: extensions.username || each.nickname };
  });
}

export const getConfDetail = (conferenceId: string): MeetingAnswer =>
  ask('queryConferenceInfo', { userId: getUserId(), conferenceId });

export const getConfDetailByCode = (conferenceId: string, accessCode: string): MeetingAnswer =>
  ask('queryConferenceInfoByCode', { userId: getUserId(), conferenceId, accessCode });

export interface ConfList {
  /** In the order of their start. */
  confList: ConferenceInfo[];
  /** There are more. */
  cursor?: string;
  /** How many there are on all pages. */
  total: number;
}

/** The next page with a meeting that is to be listed, an empty one when there is none. Nothing: the server doesn't tell. */
export async function getConfList(cursor?: string): Promise<ConfList | undefined> {
  const userId = getUserId();
  const request = { userId, pageSize: 100, endTimeFrom: Date.now(), onlyCreated: false, conferenceStates: [0, 1] as (0 | 1)[] };
  for (;;) {
    const { result: page } = await ask('getConferenceList', { ...request, cursor });
    if (!page) return undefined;
    const { conferenceList, cursor: next, total } = page;
    if (!conferenceList.length) return { confList: [], total };
    const conferenceIds = conferenceList.map(({ conferenceId }) => conferenceId);
    const { result: relations } = await ask('checkRelations', { userId, conferenceIds });
    if (!relations) return undefined;
    const shown = new Set(relations.result.filter(({ show }) => show).map(({ conferenceId }) => conferenceId));
    const confList = conferenceList.filter((conference) => shown.has(conference.conferenceId) && !isOver(conference));
    if (confList.length || !next) return { confList, cursor: next, total };
    cursor = next;
  }
}
