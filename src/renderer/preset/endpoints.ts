import { accessTokenFirst, type Tokens } from '@/common/login/endpoints';
import { ROUTER_LIST } from '@/common/preset';
import { createHttpClient } from '@/framework/common/clientApi';
import { scopedLogger, stateStore } from '@/framework/renderer';

const log = scopedLogger('preset/endpoints');

/** What the reply holds as its list, whatever the result code: the caller looks whether it is one. */
async function request(operation: string, member: string, fields: Record<string, unknown>): Promise<unknown> {
  const client = createHttpClient({ baseURL: stateStore().getItem('my.rzp.userInfoUrl'), timeout: 15_000 });
  try {
    const { data } = await client.post<Record<string, unknown> | undefined>('', fields);
    log.info(`[${operation}] rtnCode: ${String(data?.rtnCode)},rtnDesc: ${String(data?.rtnDesc)}`);
    return data?.[member];
  } catch {
    throw new Error(`[${operation}] ${operation} failed`);
  }
}

export function getCommonConfig(tokens: Tokens): Promise<unknown> {
  return request('getCommonConfig', 'configs', {
    method: 'client.getConfig',
    authorization: accessTokenFirst(tokens),
  });
}

export function getRouterList({ sign, ...tokens }: Tokens & { sign: string }): Promise<unknown> {
  return request('getRouterList', 'routers', {
    method: 'client.routerList',
    authorization: accessTokenFirst(tokens),
    businessTypeList: JSON.stringify(Object.values(ROUTER_LIST).map(({ businessType }) => businessType)),
    sign,
  });
}
