import type { ProxySettings } from '../../common/stores';
import { tranDecrypt } from '../cipher';

/** Where a request goes first. */
export type Route =
  | { via: 'direct' }
  /** As the environment's proxy variables say. */
  | { via: 'system' }
  | { via: 'proxy'; address: string; username: string; password: string };

const DIRECT: Route = { via: 'direct' };

/** The way that the person's settings choose. Fails when they can't be read or name no possible address. */
export async function routeOf(settings: ProxySettings | undefined): Promise<Route> {
  if (!settings) return DIRECT;
  const { proxyType, enabled = false, port = '' } = settings;
  if (proxyType === 'useSystemProxy') return { via: 'system' };
  if (proxyType === 'noUseProxy' || (proxyType !== 'useHttpProxy' && !enabled)) return DIRECT;
  const { protocol, hostname } = readAddress(settings.address);
  if (!hostname || !/^https?:$/.test(protocol)) return DIRECT;
  return { via: 'proxy', address: new URL(`${protocol}//${hostname}:${port}`).origin, ...(await readCredentials(settings)) };
}

/** An address that is no URL counts as a host name; "name:3128" is one, of the scheme "name:" and without a host. */
export function readAddress(address = ''): { protocol: string; hostname: string } {
  if (URL.canParse(address)) return new URL(address);
  return { protocol: 'http:', hostname: address };
}

export async function readCredentials({ username, password }: ProxySettings) {
  return {
    username: await tranDecrypt(username ?? '', 'config', 'my.proxyCont.username'),
    password: await tranDecrypt(password ?? '', 'config', 'my.proxyCont.password'),
  };
}
