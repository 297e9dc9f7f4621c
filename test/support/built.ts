import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Service, ServiceOptions } from '../../service';
import { Network } from './network';

const dist = process.env.ORVANE_DIST ?? join(import.meta.dirname, '../../dist');

/** What `npm start` runs, too. */
export const CLIENT_PROGRAM = join(dist, 'main/main.js');
export const SERVICE_PROGRAM = join(dist, 'service/cli.js');

const service = (await import(/* @vite-ignore */ pathToFileURL(join(dist, 'service/index.js')).href)) as typeof import('../../service');
export type { Service } from '../../service';

export interface TestServiceOptions extends ServiceOptions {
  /** Milliseconds that each of its answers takes. `FAR` in the environment says it for those who don't. */
  far?: number;
}

export async function startService({ far = Number(process.env.FAR), ...options }: TestServiceOptions = {}): Promise<Service> {
  if (!far) return service.startService(options);
  const network = await new Network(far).open(options.port);
  const { address } = network;
  const near = await service.startService({ ...options, port: 0, address });
  network.service = near.address;
  return { ...near, address, close: () => near.close().then(() => network.close()) };
}
