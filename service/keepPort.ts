import { spawn, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { createServer, type AddressInfo, type Socket } from 'node:net';

/** Milliseconds. After a service that has ended sooner than this, the next one waits longer than the last. */
const SHORT_LIFE = 10_000;
const LONGEST_PAUSE = 30_000;

/** What the service tells: that it can be given connections, and that it has got the next one. */
export type Told = 'ready' | 'taken';

/**
 * Keeps the port for the service, which runs this program too, with `--held`, in a process of its own. After a crash it is
 * started anew; the port is never free meanwhile, and whoever comes waits. The two end together.
 */
export async function keepPort(wanted: number): Promise<void> {
  /** Connections that no service has got yet, in the order in which they are handed over. */
  const waiting = new Set<Socket>();
  let service: ChildProcess | undefined;
  let isReady = false;
  let hasServed = false;
  let pause = 0;

  // Each stays open here until it has arrived: a service may end before that.
  const hand = (connection: Socket) => service!.send('', connection, { keepOpen: true }, () => undefined);
  const release = (connection: Socket) => waiting.delete(connection.destroy());

  const server = createServer({ pauseOnConnect: true, noDelay: true }, (connection) => {
    waiting.add(connection.on('error', () => undefined));
    if (isReady) hand(connection);
  });
  await once(server.listen(wanted, '127.0.0.1'), 'listening');
  server.on('error', console.error);
  const { port } = server.address() as AddressInfo;

  const start = () => {
    const began = Date.now();
    service = spawn(process.execPath, [...process.argv.slice(1), `--port=${port}`, '--held'], {
      stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
      windowsHide: true,
    });
    service.on('error', console.error);
    service.on('message', (told: Told) => {
      if (told === 'taken') return void release(waiting.values().next().value!);
      isReady = hasServed = true;
      waiting.forEach(hand);
    });
    service.once('close', (code, signal) => {
      // Nobody needs it any more, or it can't start at all and has said why.
      if (code === 0 || !hasServed) process.exit(code ?? 1);
      console.error(`The local service has ended (${signal ?? code}) and is started anew.`);
      if (!isReady) waiting.forEach(release);
      isReady = false;
      pause = Date.now() - began > SHORT_LIFE ? 0 : Math.min(pause * 2 || 1000, LONGEST_PAUSE);
      setTimeout(() => (pause === LONGEST_PAUSE && !waiting.size ? process.exit(1) : start()), pause);
    });
  };
  start();

  for (const signal of ['SIGINT', 'SIGTERM'] as const) {
    process.once(signal, () => {
      if (!service?.connected) process.exit();
      service.once('exit', () => process.exit()).disconnect();
    });
  }
}
