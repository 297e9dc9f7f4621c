import { JOIN_TYPE, MEETING_CODE } from '@/platform/media/common/meetings';
import type { Meeting, Meetings } from './meetings';

const { OK, UNKNOWN, ENDED, WRONG_CODE, CODE_NEEDED } = MEETING_CODE;

export const isOver = ({ ended, endTime }: Meeting) => ended || endTime <= Date.now();

/** Whether the user may read of the meeting, with a code or without one. */
export function mayRead(meetings: Meetings, id: string, userId: string, code?: string): number {
  const meeting = meetings.get(id);
  if (!meeting || isOver(meeting)) return UNKNOWN;
  if (meetings.isInvited(id, userId)) return OK;
  if (meeting.settings.joinType !== JOIN_TYPE.OPEN) return UNKNOWN;
  if (code === undefined) return CODE_NEEDED;
  return code === meeting.participantCode ? OK : WRONG_CODE;
}

/** Whether the user may join. Whoever has the host's code may always. */
export function mayJoin(meetings: Meetings, id: string, userId: string, code: string): number {
  const meeting = meetings.get(id);
  const isForUser =
    meeting &&
    (meeting.settings.joinType === JOIN_TYPE.OPEN || code === meeting.chairmanCode || meetings.isInvited(id, userId));
  if (!isForUser) return UNKNOWN;
  if (isOver(meeting)) return ENDED;
  return code === meeting.participantCode || code === meeting.chairmanCode ? OK : WRONG_CODE;
}
