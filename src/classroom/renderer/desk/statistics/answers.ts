import { RESULT_CODE, type Answer } from '../../../common/records';
import { tellError, tellOffline } from '../../components/tell';

/** The answer if it is a success; otherwise the person is told, and the page keeps what it shows. */
export async function successOf<A extends Answer>(request: Promise<A>): Promise<A | undefined> {
  const answer = await request.catch(() => undefined);
  if (answer?.result.resultCode === RESULT_CODE.OK) return answer;
  if (answer) tellError('KVT_Liveportal_SysError');
  else tellOffline();
  return undefined;
}
