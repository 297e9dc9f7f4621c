import { CLIENT_API_PATH } from '@/common/login/routeUrls';
import { ACCOUNT } from '@/framework/common/account';
import type { HttpResponse } from '@/framework/common/http';
import { injector, stateStore } from '@/framework/renderer';
import { createHttpClient } from '@/framework/renderer/http';
import { signService } from '@/renderer/login/services';
import type { Answer } from '../../../common/records';
import type { ToolletDescriptor } from '../../../common/toollets';
import { request } from '../request';
import { bodyOf, type With } from './answers';
import { classroomApiPaths as paths } from './paths';

/** What holds for all lessons. */
export interface CommonConfig {
  /** Minutes before its start from which a lesson can be entered. */
  earlyEnterMaxTime: number;
  /** 1: courses show to whom they belong. */
  orgSwitch?: 0 | 1;
}

const clientApi = createHttpClient({ timeout: 5000 });

/** Teaching tools, complaints, settings of the service and pictures. */
export const otherCalls = {
  /** The whole response. A refusal has no list. */
  async requestToolletsList(deviceType: string): Promise<HttpResponse<With<{ toolsList?: ToolletDescriptor[] }>>> {
    const answer = await request.get<With<{ toolsList?: ToolletDescriptor[] }>>(paths.requestToolletsList + deviceType);
    if (!answer.data) throw new Error('request toollets list fail');
    return answer;
  },

  /** `status` other than 0: the person has complained already. */
  getUserComplainStatus: (params: { objectType: number; objectId: string }) =>
    bodyOf('get complain status', request.get<With<{ status: number }>>(paths.getUserComplainStatus, { params })),

  userComplain: (form: FormData) => bodyOf('user complain', request.post<Answer>(paths.userComplain, form)),

  requestCommonConfig: () => bodyOf('get common config', request.post<With<CommonConfig>>(paths.getCommonConfig)),

  /** A method of the client API, on the classroom's server. The whole response. */
  async textValidate(form: FormData): Promise<HttpResponse<{ rtnCode: number; downloadUrl?: string }>> {
    const answer = await request.post<{ rtnCode: number; downloadUrl?: string }>(paths.textValidate, form);
    if (!answer.data) throw new Error('text validate fail');
    return answer;
  },

  /** Pictures to put behind a tutor. */
  async getBackgroundImages(): Promise<{ rtnCode: number; images: string[] }> {
    const sign = await signService.getSign();
    const { accessToken, sessionId } = injector.get(ACCOUNT)!.getAT();
    const { data } = await clientApi.post<{ rtnCode: number; images: string[] }>(`${stateStore().getItem('my.rzp.loginUrl')}${CLIENT_API_PATH}`, {
      method: 'client.getImageList',
      businessType: 0,
      sign,
      authorization: JSON.stringify({ accessToken, serviceToken: sessionId }),
    });
    if (data?.rtnCode !== 0) throw new Error('Get Background Images Failed');
    return data;
  },
};
