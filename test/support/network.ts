import { once } from 'node:events';
import { connect, createServer, type AddressInfo, type Socket } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';

/** Bytes that may be on their way; then their sender has to wait. */
const WINDOW = 4_000_000;

interface Connection {
  client: Socket;
  service: Socket;
  /** What was asked for last, such as "/live/push". */
  path: string;
}

/**
 * What lies between clients and the service: distance, and whatever goes wrong on the way. Who has another one than the
 * service's other clients gets everything through it but the files in chats, whose addresses are the same for everybody.
 */
export class Network {
  readonly #server = createServer({ allowHalfOpen: true, noDelay: true }, (client) => this.#accept(client));
  readonly #connections = new Set<Connection>();
  #silent: readonly string[] = [];
  #cut: readonly string[] = [];

  /** `delay`: milliseconds that each answer takes. `service`: where it leads; whoever comes before that is known is refused. */
  constructor(
    public delay = 0,
    public service = '',
  ) {}

  async open(port = 0): Promise<this> {
    this.#server.listen(port, '127.0.0.1');
    await once(this.#server, 'listening');
    return this;
  }

  async close(): Promise<void> {
    this.restore();
    this.#server.close();
    for (const connection of this.#connections) end(connection);
    await once(this.#server, 'close');
  }

  get address(): string {
    return `http://127.0.0.1:${(this.#server.address() as AddressInfo).port}`;
  }

  /**
   * Nothing gets through, though no connection ends, as on a bad Wi-Fi. What both sides still want comes afterwards.
   * `paths`: only what was asked for below these.
   */
  silence(...paths: string[]): void {
    this.#silent = paths.length ? paths : ['/'];
  }

  /** Connections break, and there are no new ones. */
  cut(...paths: string[]): void {
    this.#cut = paths.length ? paths : ['/'];
    for (const connection of this.#connections) if (isBelow(this.#cut, connection)) end(connection);
  }

  restore(): void {
    this.#silent = this.#cut = [];
  }

  #accept(client: Socket): void {
    if (!this.service) {
      client.destroy();
      return;
    }
    const service = connect({ port: Number(new URL(this.service).port), host: '127.0.0.1', allowHalfOpen: true, noDelay: true });
    const connection: Connection = { client, service, path: '' };
    this.#connections.add(connection);
    client.on('data', (data) => {
      connection.path = /^[A-Z]+ (\/\S*) HTTP\//.exec(data.toString('latin1', 0, 1000))?.[1] ?? connection.path;
      if (isBelow(this.#cut, connection)) end(connection);
    });
    this.#carry(connection, client, service);
    this.#carry(connection, service, client);
  }

  #carry(connection: Connection, from: Socket, to: Socket): void {
    let last: Promise<unknown> = Promise.resolve();
    let size = 0;
    /** One after the other, each as long after it was said as the way takes. */
    const later = (arrive: () => void) => {
      const way = from === connection.service && this.delay && wait(this.delay);
      last = last.then(async () => {
        await way;
        while (isBelow(this.#silent, connection)) await wait(10);
        arrive();
      });
    };
    from.on('data', (data) => {
      size += data.length;
      if (size > WINDOW) from.pause();
      later(() => to.write(data, () => {
        size -= data.length;
        from.resume();
      }));
    });
    from.on('end', () => later(() => to.end()));
    from.on('error', () => undefined);
    from.on('close', () => {
      later(() => to.destroy());
      if (to.closed) this.#connections.delete(connection);
    });
  }
}

const isBelow = (paths: readonly string[], { path }: Connection) => paths.some((each) => path.startsWith(each));

function end({ client, service }: Connection): void {
  client.destroy();
  service.destroy();
}
