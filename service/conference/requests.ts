import {
  CONF_CREATE_TYPE,
  JOIN_TYPE,
  LAST_DAY,
  MEETING_CODE,
  type ConfCreateRequest,
  type ConferenceInfo,
  type ConferenceSettings,
  type EntranceRequests,
} from '@/platform/media/common/meetings';
import { flag, list, number, text, texts, WrongRequest } from '../checks';
import type { ServiceContext } from '../context';
import { saysRefusedWords } from '../clientApi/nickname';
import { onlyOnce } from '../onlyOnce';
import { Refusal } from '../refusal';
import { isOver, mayRead } from './admission';
import type { Meeting, MeetingPlan, Meetings } from './meetings';
import { profile } from './profile';
import type { MeetingRooms } from './rooms';

const MINUTE = 60_000;
const LONGEST_MEETING = 7 * 24 * 60;
const LARGEST_PAGE = 100;
/** In the meetings of a page, after which it ends. */
const MOST_PEOPLE = 2000;

export type Handlers = {
  [Name in keyof EntranceRequests]: (
    userId: string,
    request: Partial<EntranceRequests[Name][0]>,
  ) => EntranceRequests[Name][1];
};

/** What signed-in people ask about meetings. Who asks is known by the token, whatever the request says. */
export function requestHandlers(context: ServiceContext, meetings: Meetings, rooms: MeetingRooms): Handlers {
  function read(userId: string, id: string, code?: string) {
    const outcome = mayRead(meetings, id, userId, code);
    if (outcome !== MEETING_CODE.OK) throw new Refusal(outcome, 'The meeting is not for this user');
    return { conferenceInfo: meetings.describe(meetings.get(id)!, userId) };
  }

  /** A meeting that this user may change. */
  function own(userId: string, id: string): Meeting {
    const meeting = meetings.get(id);
    if (!meeting || isOver(meeting)) throw new Refusal(MEETING_CODE.UNKNOWN, 'There is no such meeting');
    if (meeting.chairmanId !== userId) throw new Refusal(MEETING_CODE.FORBIDDEN, 'The meeting is somebody else\'s');
    return meeting;
  }

  const create = onlyOnce((request: Partial<ConfCreateRequest> & { userId: string; requestId: string }) => {
    const { userId, conferenceSettings } = request;
    const isAtOnce = Object(conferenceSettings).type === CONF_CREATE_TYPE.INSTANT_CONF;
    // Computers' clocks may be wrong.
    const plan = planOf(isAtOnce ? { ...request, startTime: Date.now() } : request);
    const meeting = meetings.create({ chairmanId: userId, ...plan });
    return { conferenceInfo: meetings.describe(meeting, userId) };
  });

  return {
    getConferenceConfig: () => profile(context),

    createConference: (userId, request) => create({ ...request, userId, requestId: request.requestId ? text(request.requestId) : '' }),

    updateConference(userId, { conferenceId, ...request }) {
      const { id, isRunning, startTime } = own(userId, text(conferenceId));
      const plan = planOf(request);
      if (isRunning && plan.startTime !== startTime) throw new Refusal(MEETING_CODE.NOT_ENDED, 'People are in the meeting');
      meetings.change(id, plan);
      return { conferenceInfo: meetings.describe(meetings.get(id)!, userId) };
    },

    removeConference(userId, { conferenceId }) {
      const { id, isRunning } = own(userId, text(conferenceId));
      if (isRunning) throw new Refusal(MEETING_CODE.NOT_ENDED, 'People are in the meeting');
      meetings.end(id);
      return {};
    },

    queryLocalUserInfo(userId, { conferenceId, code, targetUserSiteId, queryUserIds }) {
      const id = text(conferenceId);
      read(userId, id, text(code));
      const wanted = texts(queryUserIds);
      return { participants: meetings.invited(id).filter((each) => wanted.includes(each.userId) && each.siteId === targetUserSiteId) };
    },

    getConferenceList(userId, { pageSize, endTimeFrom, onlyCreated, conferenceStates, cursor }) {
      const limit = Math.min(Math.max(number(pageSize), 1), LARGEST_PAGE);
      const endsAfter = Math.max(number(endTimeFrom), Date.now());
      const filter = { userId, endsAfter, onlyCreated: onlyCreated === true, states: list(conferenceStates) };
      const found = meetings.list(filter, { after: cursor ? position(text(cursor)) : undefined, limit: limit + 1 });
      const conferenceList: ConferenceInfo[] = [];
      for (let people = 0; conferenceList.length < Math.min(found.length, limit) && people < MOST_PEOPLE; ) {
        const described = meetings.describe(found[conferenceList.length]!, userId);
        conferenceList.push(described);
        people += described.participants.length;
      }
      const last = conferenceList.at(-1);
      return {
        conferenceList,
        total: meetings.count(filter),
        ...(last && conferenceList.length < found.length && { cursor: `${last.startTime}-${last.conferenceId}` }),
      };
    },

    checkRelations: (userId, { conferenceIds }) => ({
      result: texts(list(conferenceIds)).map((conferenceId) => ({
        conferenceId,
        show: meetings.isInvited(conferenceId, userId),
      })),
    }),

    waitForEntrance: (userId, request) => rooms.waitForEntrance(userId, request),
    queryConferenceInfo: (userId, { conferenceId }) => read(userId, text(conferenceId)),
    queryConferenceInfoByCode: (userId, { conferenceId, accessCode }) =>
      read(userId, text(conferenceId), typeof accessCode === 'string' ? accessCode : ''),
  };
}

function planOf({ conferenceSettings, startTime: start, duration: minutes, participants }: Partial<ConfCreateRequest>): MeetingPlan {
  const settings = settingsOf(Object(conferenceSettings));
  if (saysRefusedWords(settings.topic)) throw new Refusal(MEETING_CODE.REFUSED_WORDS, 'The subject has refused words');
  const startTime = number(start);
  const duration = number(minutes);
  if (duration < 1 || duration > LONGEST_MEETING) throw new WrongRequest('The duration is impossible');
  const endTime = startTime + duration * MINUTE;
  if (endTime > LAST_DAY) throw new WrongRequest('The date is impossible');
  if (endTime <= Date.now()) throw new Refusal(MEETING_CODE.ENDED, 'The meeting would be over');
  return {
    startTime,
    endTime,
    settings,
    invited: texts(list(participants).map((participant) => Object(participant).userId)),
  };
}

function settingsOf(given: Partial<Record<keyof ConferenceSettings, unknown>>): ConferenceSettings {
  const joinType = String(given.joinType) === JOIN_TYPE.OPEN ? JOIN_TYPE.OPEN : JOIN_TYPE.PRIVATE;
  const { INSTANT_CONF, SCHEDULE_CONF } = CONF_CREATE_TYPE;
  return {
    waitingRoomState: joinType === JOIN_TYPE.OPEN ? 1 : 0,
    topic: text(given.topic),
    timeZone: text(given.timeZone),
    joinType,
    type: given.type === INSTANT_CONF ? INSTANT_CONF : SCHEDULE_CONF,
    mediaType: flag(given.mediaType),
    micState: flag(given.micState),
    cameraState: flag(given.cameraState),
    joinBeforeChairman: flag(given.joinBeforeChairman),
  };
}

function position(cursor: string) {
  const [startTime = '', id = ''] = cursor.split('-');
  return { startTime: number(Number(startTime)), id };
}
