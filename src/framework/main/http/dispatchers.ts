import type { Dispatcher } from 'undici';
import { configStore } from '../../common/stores';
import { routeOf, type Route } from './proxy';

/** Strong suites only, on every connection. */
const TLS = { ciphers: 'DEFAULT:HIGH:!aNULL:!MD5:!EXPORT:!DES:!3DES:!PSK:!SRP:!CAMELLIA:!SHA1:!SHA256:!SHA384' };

/** By whether everything goes through a tunnel. */
const current = new Map<boolean, { key: string; dispatcher: Promise<Dispatcher> }>();

/**
 * The connections for a request that starts now. Earlier requests keep theirs when the person's settings change; what
 * is idle there ends by itself.
 */
export async function currentDispatcher(proxyTunnel = false): Promise<Dispatcher> {
  const route = await routeOf(configStore().getItem('my.proxyCont'));
  const key = JSON.stringify(route);
  let kept = current.get(proxyTunnel);
  if (kept?.key !== key) current.set(proxyTunnel, (kept = { key, dispatcher: open(route, proxyTunnel) }));
  return kept.dispatcher;
}

/** The same way for WebSockets, which proxies only let through in a tunnel. */
export const socketDispatcher = () => currentDispatcher(true);

async function open(route: Route, proxyTunnel: boolean): Promise<Dispatcher> {
  const { Agent, EnvHttpProxyAgent, interceptors, ProxyAgent } = await import('undici');
  // With `proxyTunnel: false` an `http` address is forwarded; `https` ones go through a tunnel all the same.
  const options = { connect: TLS, requestTls: TLS, proxyTls: TLS, proxyTunnel };
  const agent = () => {
    if (route.via === 'direct') return new Agent({ connect: TLS });
    if (route.via === 'system') return new EnvHttpProxyAgent(options);
    const credentials = Buffer.from(`${route.username}:${route.password}`).toString('base64');
    return new ProxyAgent({ ...options, uri: route.address, token: `Basic ${credentials}` });
  };
  return agent().compose(interceptors.redirect({ maxRedirections: 5 }));
}
