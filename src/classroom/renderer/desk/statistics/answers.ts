import { RESULT_CODE, type Answer } from '../../../common/records';
import { tellError, tellOffline } from '../../components/tell';

/** The answer if it is a success; otherwise the person is told, unless they know already. */
export async function successOf<A extends Answer>(request: Promise<A>, isAgain = false): Promise<A | undefined> {
  const answer = await request.catch(() => undefined);
  if (answer?.result.resultCode === RESULT_CODE.OK) return answer;
  if (isAgain) return undefined;
  if (answer) tellError('KVT_Liveportal_SysError');
  else tellOffline();
  return undefined;
}
