import { parseArgs } from 'node:util';
import { DEFAULT_PORT } from './addresses';
import { startService } from './index';

const USAGE = `Usage: node cli.js [options]
  --port=N        port on the loopback address (${DEFAULT_PORT})
  --data-dir=DIR  folder that keeps the accounts and everything else; without it all is forgotten at the end
  --stay          go on when no client is left
  --control       let tests steer the service over HTTP`;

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
      },
    });
    return values;
  } catch (error) {
    return fail(`${(error as Error).message}\n\n${USAGE}`);
  }
}

const { port, 'data-dir': dataDir, stay, control } = readArguments();
if (!/^\d{1,5}$/.test(port) || Number(port) > 65535) fail(`--port takes a port number, not "${port}".`);

try {
  const service = await startService({
    port: Number(port),
    dataDir,
    control,
    endWhenAlone: stay ? undefined : { first: 60_000, last: 3_000 },
  });
  console.log(`Orvane's local service listens on ${service.address}`);
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.once(signal, () => void service.close());
} catch (error) {
  const { code, message } = error as NodeJS.ErrnoException;
  fail(
    code === 'EADDRINUSE'
      ? `Port ${port} is taken by another program. Choose another one with --port.`
      : `The local service can't start: ${message}`,
  );
}
