import type { Socket } from 'node:net';
import { parseArgs } from 'node:util';
import { DEFAULT_PORT } from '@/common/serviceAddresses';
import { keepPort, type Told } from './keepPort';

const USAGE = `Usage: node cli.js [options]
  --port=N        port on the loopback address (${DEFAULT_PORT})
  --data-dir=DIR  folder that keeps the accounts and everything else; without it all is forgotten at the end
  --stay          go on when no client is left
  --control       let tests steer the service over HTTP

ORVANE_RELAY names TURN servers for people whose networks have no direct way to each other, separated by blanks, such as
turn:relay.example:3478, and ORVANE_RELAY_SECRET the secret that they share with this service.`;

function fail(sentence: string): never {
  console.error(sentence);
  process.exit(1);
}

function readArguments() {
  try {
    const { values } = parseArgs({
      options: {
        port: { type: 'string', default: String(DEFAULT_PORT) },
        'data-dir': { type: 'string' },
        stay: { type: 'boolean', default: false },
        control: { type: 'boolean', default: false },
        // Not for people: another process keeps the port.
        held: { type: 'boolean', default: false },
      },
    });
    return values;
  } catch (error) {
    return fail(`${(error as Error).message}\n\n${USAGE}`);
  }
}

const { port, 'data-dir': dataDir, stay, control, held } = readArguments();
if (!/^\d{1,5}$/.test(port) || Number(port) > 65535) fail(`--port takes a port number, not "${port}".`);

const { ORVANE_RELAY: relays, ORVANE_RELAY_SECRET: secret } = process.env;
if (relays && !secret) fail('ORVANE_RELAY needs ORVANE_RELAY_SECRET, too.');

/** The service itself. It gets its connections from the process that keeps the port, and ends with that. */
async function serve(): Promise<void> {
  let end: () => void = () => process.exit();
  process.once('disconnect', () => end());
  // Whoever ends only this process gets another one.
  process.once('SIGTERM', () => {
    process.exitCode = 1;
    end();
  });
  // Ctrl+C reaches both; a second one ends them at once.
  process.once('SIGINT', () => undefined);

  // What keeps the port does without all that.
  const { startService } = await import('./index');
  const address = `http://127.0.0.1:${port}`;
  const { take, close } = await startService({
    port: 0, // Only a server that listens looks after its connections.
    address,
    dataDir,
    control,
    relay: relays && secret ? { urls: relays.trim().split(/\s+/), secret } : undefined,
    endWhenAlone: stay ? undefined : { first: 60_000, last: 3_000 },
  });
  end = () => void close();
  // That process may just have been killed.
  const tell = (told: Told) => process.send!(told, undefined, undefined, () => undefined);
  process.on('message', (_message, connection?: Socket) => {
    if (connection) take(connection);
    tell('taken');
  });
  process.channel!.unref();
  tell('ready');
  console.log(`Orvane's local service listens on ${address}`);
}

try {
  await (held ? serve() : keepPort(Number(port)));
} catch (error) {
  const { code, message } = error as NodeJS.ErrnoException;
  fail(
    code === 'EADDRINUSE'
      ? `Port ${port} is taken by another program. Choose another one with --port.`
      : `The local service can't start: ${message}`,
  );
}
