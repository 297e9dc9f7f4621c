import { RESULT_CODE, type Answer } from '../../../common/records';
import { tellError, tellOffline } from '../../components/tell';
import type { Attendees } from '../../server/api/lessons';

/** Those who did something in a lesson, then those who didn't. */
export type Attendance = readonly { count: number; members: Attendees['members'] }[];

export const NOBODY: Attendance = [
  { count: 0, members: [] },
  { count: 0, members: [] },
];

/** The answer if it is a success; otherwise the person is told, unless they know already. */
export async function successOf<A extends Answer>(request: Promise<A>, isAgain = false): Promise<A | undefined> {
  const answer = await request.catch(() => undefined);
  if (answer?.result.resultCode === RESULT_CODE.OK) return answer;
  if (isAgain) return undefined;
  if (answer) tellError('KVT_Liveportal_SysError');
  else tellOffline();
  return undefined;
}

/** Both lists, once both have come. `countOf`: how many did it. */
export async function attendanceOf<A extends Answer & Attendees>(
  ask: (status: 0 | 1) => Promise<A>,
  countOf: (answer: A) => number,
  isAgain = false,
): Promise<Attendance | undefined> {
  const [there, away] = await Promise.all([successOf(ask(1), isAgain), successOf(ask(0), isAgain)]);
  if (!there || !away) return undefined;
  const count = countOf(away);
  return [
    { count, members: there.members },
    { count: away.totalCount - count, members: away.members },
  ];
}
