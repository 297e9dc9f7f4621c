import { spawn } from 'node:child_process';
import { mkdirSync, openSync } from 'node:fs';
import { get } from 'node:http';
import { join } from 'node:path';
import { DEFAULT_PORT, HEALTH_PATH, PRESENCE_PATH, SERVICE_NAME } from '../service/addresses';
import { fail, root } from './process';

export interface JoinedService {
  address: string;
  /** The service ends some seconds after its last client has left. */
  leave(): void;
}

/** Joins the running local service, or starts it. */
export async function joinService(): Promise<JoinedService> {
  const port = Number(process.env.ORVANE_SERVICE_PORT ?? DEFAULT_PORT);
  const address = `http://127.0.0.1:${port}`;
  const folder = process.env.ORVANE_SERVICE_DATA ?? join(root, '.cache/service');
  const log = join(folder, 'service.log');

  let answer = await whoAnswers(address);
  if (!answer) {
    console.log(`Starting the local service on ${address} …`);
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    const output = openSync(log, 'a');
    spawn(process.execPath, [join(root, 'dist/service/cli.js'), `--port=${port}`, `--data-dir=${folder}`], {
      detached: true,
      stdio: ['ignore', output, output],
    }).unref();
    for (let tries = 0; tries < 100 && !answer; tries++) {
      await new Promise((resolve) => setTimeout(resolve, 100));
      answer = await whoAnswers(address);
    }
    if (!answer) fail(`The local service did not start. ${log} says why.`);
  }
  if (answer !== SERVICE_NAME) {
    fail(`Port ${port} is taken by another program. Choose a free one: ORVANE_SERVICE_PORT=18740 npm start`);
  }
  const presence = get(address + PRESENCE_PATH);
  presence.on('error', () => undefined);
  return { address, leave: () => presence.destroy() };
}

/** The name that a program on the port gives itself; something else, or nothing, where it isn't ours. */
async function whoAnswers(address: string): Promise<string | undefined> {
  try {
    const response = await fetch(address + HEALTH_PATH, { signal: AbortSignal.timeout(2000) });
    const { service } = (await response.json()) as { service?: string };
    return service ?? 'unknown';
  } catch (error) {
    const { code } = ((error as Error).cause ?? {}) as { code?: string };
    return code === 'ECONNREFUSED' ? undefined : 'unknown';
  }
}
