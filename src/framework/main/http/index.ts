/*
 * Joins the parts that carry requests and starts them for the controller and its pages.
 * `startHttp` first sets up what requests draw on, the run facts, the key's folder and the device
 * reader, then connects the client, the pages and the sockets, and at last offers device, cipher
 * and proxy as services.
 */
import type { Runtime } from '@/platform/runtime/main/types';
import { serveSockets } from '@/platform/socket/main';
import { CIPHER } from '../../common/cipher';
import { DEVICE, readDeviceWith } from '../../common/device';
import { connectHttp } from '../../common/http';
import { IM_PROXY } from '../../common/imProxy';
import { fixRunFacts } from '../../common/runFacts';
import { PERSON_WINDOWS } from '../../common/windows';
import { keepKeyIn, tranDecrypt, tranEncrypt } from '../cipher';
import { deviceReader } from '../device';
import { server } from '../server';
import { socketDispatcher } from './dispatchers';
import { getAgentToImsdk } from './imProxyUtil';
import { servePages, type StoreCookie } from './pages';
import { send } from './send';

export { createHttpClient, getCommonParams } from '../../common/clientApi';
export { HTTP_ERROR, httpClient, HttpError } from '../../common/http';
export { leadBrowser } from './browserProxy';
export { openDownload } from './download';

/** Lets the controller and its pages reach the servers. The environment must hold what `runFacts` tells. */
export function startHttp(
  { messages, server: pageServer, userData }: Pick<Runtime, 'messages' | 'server' | 'userData'>,
  storeCookie: StoreCookie,
): void {
  fixRunFacts(process.env);
  keepKeyIn(userData);
  // One reader serves both the controller's own code and the service below.
  const getDevice = deviceReader(userData);
  readDeviceWith(getDevice);
  // From here on `httpClient` sends through `send`.
  connectHttp({ send });
  servePages(messages, pageServer, storeCookie);
  // Sockets get the dispatcher that tunnels through a proxy even for unencrypted addresses.
  serveSockets(messages, socketDispatcher, { from: PERSON_WINDOWS });
  server.registerService(DEVICE, { getDevice });
  server.registerService(CIPHER, { tranEncrypt, tranDecrypt });
  server.registerService(IM_PROXY, { getAgentToImsdk });
}
