import { CALL_ROLL_CODE, RESULT_CODE, type Answer } from '../../../common/records';
import { tellError, tellOffline } from '../../components/tell';

const { RUNNING, LIMIT_REACHED, FINISHED, GONE } = CALL_ROLL_CODE;

const REFUSALS: Record<number, string> = {
  [RUNNING]: 'KVT_Liveportal_teacherSign_Ongoing',
  [LIMIT_REACHED]: 'KVT_Liveportal_teacherSign_Maximum',
  [FINISHED]: 'KVT_Liveportal_CallRoll_Finished',
  [GONE]: 'KVT_Liveportal_CallRoll_NoExist',
  [RESULT_CODE.NOT_ALLOWED]: 'KVT_Teacher_UserIsNoProxy',
};

/** The answer to a request about a sign-in, with its code. Whatever went wrong the person has read. */
export async function ask<Reply extends Answer>(request: Promise<Reply>): Promise<{ code?: number; answer?: Reply }> {
  try {
    const answer = await request;
    const code = answer.result.resultCode;
    if (code !== RESULT_CODE.OK) tellError(REFUSALS[code] ?? 'KVT_Liveportal_SysError');
    return { code, answer };
  } catch {
    tellOffline();
    return {};
  }
}
