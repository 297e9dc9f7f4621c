import type { HttpResponse } from '@/framework/common/http';
import type { Answer } from '../../../common/records';
import { request } from '../request';
import { bodyOf, type With } from './answers';
import { classroomApiPaths as paths } from './paths';

interface LastCallRoll {
  /** 1 running, 2 finished. */
  status: number;
  /** `leftTime` in seconds. */
  ongoingCallRoll?: { callRollId: string; leftTime: number; totalCount: number; respondedCount: number };
  finishedCallRoll?: {
    callRollId: string;
    finishTime: string;
    respondedCount: number;
    onlineCount: number;
    totalCount: number;
  };
}

/** Sign-ins, by which a tutor sees who is there. */
export const callRollCalls = {
  /** `duration` in seconds. */
  startCallRoll: (given: { duration: number }) =>
    bodyOf('start CallRoll', request.post<With<{ callRollId: string }>>(paths.startCallRoll, given)),

  getLastCallRoll: () => bodyOf('get last CallRoll', request.get<With<LastCallRoll>>(paths.getLastCallRoll)),

  stopCallRoll: (callRollId: string) =>
    bodyOf('stop CallRoll', request.delete<Answer>(`${paths.stopCallRoll}${callRollId}`)),

  respondCallRoll: (callRollId: string) =>
    bodyOf('respond CallRoll', request.post<Answer>(`${paths.stopCallRoll}${callRollId}/respond`)),

  /** The whole response: a sheet's bytes, or an answer as JSON. */
  getCallRollResult: (callRollId: string): Promise<HttpResponse<Uint8Array<ArrayBuffer>>> =>
    request.get(`${paths.stopCallRoll}${callRollId}/result`, { responseType: 'bytes' }),
};
