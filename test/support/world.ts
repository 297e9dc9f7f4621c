import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach } from 'vitest';
import { startService, type Service, type TestServiceOptions } from './built';
import { Client, type ClientOptions } from './client';
import { holdPort } from './holdPort';
import { Network } from './network';

export type WorldOptions = Pick<TestServiceOptions, 'relay' | 'far'>;

/** For each test of a file a service of its own, and the clients that the test starts; both end with it. */
export class World {
  service!: Service;
  #dataDir!: string;
  readonly #clients = new Set<Client>();
  readonly #networks = new Set<Network>();

  constructor(private readonly options: WorldOptions = {}) {
    beforeEach(async () => {
      this.#dataDir = await mkdtemp(join(tmpdir(), 'service-'));
      this.service = await startService({ ...options, port: 0, dataDir: this.#dataDir });
    });
    afterEach(async () => {
      await Promise.all([...this.#clients].map((client) => client.close()));
      this.#clients.clear();
      await this.service.close();
      await Promise.all([...this.#networks].map((network) => network.close()));
      this.#networks.clear();
      await rm(this.#dataDir, { recursive: true });
    });
  }

  /** `earlier`: one that has ended, whose folder the new one goes on with. */
  async start(earlier?: Client, options?: ClientOptions): Promise<Client> {
    if (earlier) this.#clients.delete(earlier);
    const client = await Client.start({ service: this.service.address, userData: earlier?.userData, ...options });
    this.#clients.add(client);
    return client;
  }

  /** One that a client can have for itself: `start(undefined, { service: network.address })`. */
  async openNetwork(): Promise<Network> {
    const network = await new Network(0, this.service.address).open();
    this.#networks.add(network);
    return network;
  }

  /** Ends a client in order, and starts it again. */
  async restart(client: Client): Promise<Client> {
    await client.stop();
    return this.start(client);
  }

  /** Stops the service; what comes back starts it again where it was. */
  async stopService(): Promise<() => Promise<void>> {
    const port = Number(new URL(this.service.address).port);
    await this.service.close();
    const release = await holdPort(port);
    return async () => {
      release();
      this.service = await startService({ ...this.options, port, dataDir: this.#dataDir });
    };
  }
}
