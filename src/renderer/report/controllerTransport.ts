import { httpClient } from '@/framework/renderer/http';
import type { Transport } from './mvsdk/transport';

const underWay = new Set<Promise<unknown>>();

function follow(request: Promise<unknown>): void {
  const ended = request.catch(() => undefined).finally(() => underWay.delete(ended));
  underWay.add(ended);
}

/** Records of the client's windows travel through the controller, where the person's proxy is. It logs what fails. */
export const controllerTransport: Transport = {
  post: (address, payload, headers) => follow(httpClient.post(address, payload, { headers, responseType: 'text' })),
  get: (address) => follow(httpClient.get(address, { responseType: 'text' })),
};

/** Ends once every record has arrived or failed. */
export const recordsSent = async (): Promise<void> => void (await Promise.all(underWay));
