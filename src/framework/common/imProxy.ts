import { serviceKey } from './service';
import { MAIN_WINDOW } from './windows';

/** The proxy as the client modules with connections of their own are told it. */
export interface ImProxyAgent {
  hostname: string;
  port?: number | string;
  protocol: string;
  auth: { username: string; password: string };
}

export interface ImProxyUtil {
  /** The proxy that the person has set; null without one, and for the system's own. */
  getAgentToImsdk(): Promise<ImProxyAgent | null>;
}

export const IM_PROXY = serviceKey<ImProxyUtil>('im-proxy-util', MAIN_WINDOW);
