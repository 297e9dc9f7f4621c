import { RESULT_CODE, type Answer } from '../../common/records';
import { getCsrftoken } from './connection';

export const succeeded = <Reply extends Answer>(answer: Reply | undefined): answer is Reply =>
  Number(answer?.result.resultCode) === RESULT_CODE.OK;

/** Why something isn't there that was asked for, as the key of a text; empty for a success. */
export function troubleOf(answer: Answer | undefined): string {
  if (succeeded(answer)) return '';
  return answer ? 'KVT_Liveportal_SysError' : 'KVT_Liveportal_Connected_Failed';
}

/**
 * Asks once more where the first try has failed; without an answer it waits for a new anti-forgery token before. Nothing
 * when no answer came the second time, either.
 */
export async function askTwice<Reply extends Answer>(ask: () => Promise<Reply>, caller: string): Promise<Reply | undefined> {
  const answer = await ask().catch(() => undefined);
  if (succeeded(answer)) return answer;
  if (!answer) await getCsrftoken(caller).catch(() => undefined);
  return ask().catch(() => undefined);
}
