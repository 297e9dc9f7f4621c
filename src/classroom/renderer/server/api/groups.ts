import type { GroupInfo, Id, SnsAnswer, SnsOperation } from '@/common/socialNetwork';
import { sysConfig } from '@/common/sysConfig';
import { ACCOUNT } from '@/framework/common/account';
import type { HttpResponse } from '@/framework/common/http';
import { injector, scopedLogger } from '@/framework/renderer';
import { snsGroupUrl } from '@/renderer/onlineCourse';
import { RendererUtils } from '@/renderer/RendererUtils';
import { classroomEventBus } from '../eventBus';
import { request } from '../request';

const log = scopedLogger('api', 'classroom');

/** This service has no session for the person yet. */
const SIGNED_OUT = 1002;
/** The session can't be had like this: class and course are out of reach. */
const SESSION_GONE = 1004;

const CHANNEL = 4000600;

async function post<Operation extends SnsOperation>(
  operation: Operation,
  body: object,
): Promise<HttpResponse<SnsAnswer<Operation> | undefined>> {
  const traceId = crypto.randomUUID();
  const start = Date.now();
  const url = `${snsGroupUrl()}${operation}?clientversion=${sysConfig.clientVersion}`;
  const answer = await request.post<SnsAnswer<Operation> | undefined>(url, body, { headers: { 'x-traceid': traceId } });
  const call = [traceId, operation.split('/')[1]!, start, Date.now()] as const;
  if (answer.data?.resultCode === 0) RendererUtils.reportSNSSucceed({ data: answer.data }, ...call);
  else RendererUtils.reportSNSFailed(answer, ...call);
  return answer;
}

/** Class groups on the social-network service. */
export const groupCalls = {
  async loginSNS(): Promise<object> {
    const { accessToken } = injector.get(ACCOUNT)!.getAT();
    const body = { appID: sysConfig.appId, channel: CHANNEL, accessToken };
    const { data } = await post('ISNS/loginSNS', body);
    if (data?.resultCode === 0) return data.LoginSNSRsp ?? {};
    if (data?.resultCode === SESSION_GONE) {
      log.error('The session of the social-network service must be renewed');
      classroomEventBus.emit('class-infor-not-exist');
    }
    throw new Error('login SNS fail');
  },

  /** Signs in to the service where that is needed, and then asks once more. */
  async getClassGroupInfo(userID: Id, grpID: Id): Promise<GroupInfo> {
    const ask = () => post('IGroup/getGroupInfo', { userID, grpID });
    let { data } = await ask();
    if (data?.resultCode === SIGNED_OUT) {
      await groupCalls.loginSNS();
      ({ data } = await ask());
    }
    const groupInfo = data?.resultCode === 0 && data.GetGroupInfoRsp?.groupInfo;
    if (!groupInfo) throw new Error('get group info fail');
    return groupInfo;
  },

  /** The whole response, whatever its code. `addType` is one of `GroupAddType`. */
  applyForJoinGrp: (userID: Id, grpID: Id, addType: number) =>
    post('IGroup/applyForJoinGrp', { userID, grpID, addType }),

  /** A refusal fails with the service's own `CException`. */
  async inviteToJoinGrp(userID: Id, grpID: Id, userList: Id[], languageCode: string): Promise<SnsAnswer<'IGroup/inviteToJoinGrp'>> {
    const { data } = await post('IGroup/inviteToJoinGrp', { userID, grpID, userList, languageCode });
    if (data?.resultCode === 0) return data;
    throw data?.CException;
  },
};
