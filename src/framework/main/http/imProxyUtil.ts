/*
 * Gives the stored proxy as separate parts with readable credentials, or null if it is off or has
 * no address. Settings are read anew at each call.
 */
import type { ImProxyUtil } from '../../common/imProxy';
import { configStore } from '../../common/stores';
import { readAddress, readCredentials } from './proxy';

export const getAgentToImsdk: ImProxyUtil['getAgentToImsdk'] = async () => {
  const settings = configStore().getItem('my.proxyCont');
  if (!settings?.enabled || !settings.address) return null;
  const { hostname, protocol } = readAddress(settings.address);
  return { hostname, port: settings.port, protocol, auth: await readCredentials(settings) };
};
