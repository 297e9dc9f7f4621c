import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startService, type Service } from '../test/support/built';
import { Client } from '../test/support/client';

/** A service for one measure, with clients that keep their data in one folder. */
export class Clients {
  readonly #started: Client[] = [];
  #service?: Service;

  private constructor(readonly folder: string) {}

  /** Ends whatever `use` leaves open, and removes the folder. */
  static async lend(use: (clients: Clients) => Promise<void>): Promise<void> {
    const clients = new Clients(await mkdtemp(join(tmpdir(), 'orvane-bench-')));
    try {
      await use(clients);
    } finally {
      for (const client of clients.#started) await client.stop();
      await clients.#service?.close();
      await rm(clients.folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
    }
  }

  /** Comes before the first client. Without `dataDir` the service keeps everything in memory. */
  async serve(dataDir?: string): Promise<Service> {
    this.#service = await startService({ port: 0, dataDir });
    return this.#service;
  }

  /** `name`: that of its own folder. */
  async start(name: string, env?: Record<string, string>): Promise<Client> {
    const client = await Client.start({ service: this.#service!.address, userData: join(this.folder, name), env });
    this.#started.push(client);
    return client;
  }
}
