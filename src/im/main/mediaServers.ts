import { RZP_SERVICE, rzpUtil } from '@/common/rzpUtil';
import { stateStore } from '@/framework/main';

/**
 * Whether an address belongs to a media transfer server of this environment. Only these may learn the person's cookie and
 * access code; a message can name any address.
 */
export function isMediaServer(address: string): boolean {
  const routes = [stateStore().getItem('my.rzp')?.imUrl, ...rzpUtil.getRzpEverywhere(RZP_SERVICE.IM)];
  const servers = routes.flatMap((addresses) => addresses?.mtsServerUrl ?? []);
  return servers.some((server) => new URL(address).href.startsWith(`${new URL(server).href.replace(/\/$/, '')}/`));
}
