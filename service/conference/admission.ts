import { JOIN_TYPE, MEETING_CODE, type MeetingCode } from '@/platform/media/common/meetings';
import type { Meeting, Meetings } from './meetings';

const { OK, UNKNOWN, ENDED, WRONG_CODE, CODE_NEEDED, NO_HOST, TOO_EARLY, WAITING_ROOM, DENIED } = MEETING_CODE;

/** A meeting lasts as long as people are in it, whatever its end was to be. */
export const isOver = ({ ended, endTime, isRunning }: Meeting) => ended || (endTime <= Date.now() && !isRunning);

/** Whether the user may read of the meeting, with a code or without one. */
export function mayRead(meetings: Meetings, id: string, userId: string, code?: string): MeetingCode {
  const meeting = meetings.get(id);
  if (!meeting || isOver(meeting)) return UNKNOWN;
  if (meetings.isInvited(id, userId)) return OK;
  if (meeting.settings.joinType !== JOIN_TYPE.OPEN) return UNKNOWN;
  if (code === undefined) return CODE_NEEDED;
  return code === meeting.participantCode ? OK : WRONG_CODE;
}

/** Whether the user may join. Whoever has the host's code may always; `verdict` is what the host has said of a guest. */
export function mayJoin(meetings: Meetings, id: string, userId: string, code: string, verdict?: boolean): MeetingCode {
  const meeting = meetings.get(id);
  const isInvited = meetings.isInvited(id, userId);
  const isHost = code !== '' && code === meeting?.chairmanCode;
  if (!meeting || !(meeting.settings.joinType === JOIN_TYPE.OPEN || isHost || isInvited)) return UNKNOWN;
  if (isOver(meeting)) return ENDED;
  if (isHost) return OK;
  if (code !== meeting.participantCode) return WRONG_CODE;
  if (!isInvited && verdict === false) return DENIED;
  if (!meeting.isRunning) return Date.now() < meeting.startTime ? TOO_EARLY : NO_HOST;
  return isInvited || verdict ? OK : WAITING_ROOM;
}
