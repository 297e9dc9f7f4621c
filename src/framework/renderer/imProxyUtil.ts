import { IM_PROXY, type ImProxyUtil } from '../common/imProxy';
import { client } from './client';

/** No page asks for it yet. */
export const getAgentToImsdk: ImProxyUtil['getAgentToImsdk'] = async () =>
  (await client.getService(IM_PROXY).getAgentToImsdk())[0];
