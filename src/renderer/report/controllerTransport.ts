import { httpClient } from '@/framework/renderer/http';
import type { Transport } from './mvsdk/transport';

/** Records of the client's windows travel through the controller, where the person's proxy is. It logs what fails. */
export const controllerTransport: Transport = {
  post: (address, payload, headers) => void httpClient.post(address, payload, { headers, responseType: 'text' }).catch(() => undefined),
  get: (address) => void httpClient.get(address, { responseType: 'text' }).catch(() => undefined),
};
