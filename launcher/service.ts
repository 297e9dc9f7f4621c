import { spawn } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { openSync, readFileSync } from 'node:fs';
import { get } from 'node:http';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { DEFAULT_PORT, PRESENCE_PATH } from '@/common/serviceAddresses';
import { closeFolder } from '@/platform/files/main/closeFolder';
import { PROOF_HEADER, PROOF_KEY, proofOf } from '../service/proof';
import { fail, root } from './process';

export interface JoinedService {
  address: string;
  /** The service ends some seconds after its last client has left. */
  leave(): void;
}

/** Joins the running local service, or starts it; with `ORVANE_TUNNEL` the one at the tunnel's other end, whosever it is. */
export async function joinService(): Promise<JoinedService> {
  const port = Number(process.env.ORVANE_SERVICE_PORT ?? DEFAULT_PORT);
  const presence = process.env.ORVANE_TUNNEL ? await enterTunnel(port) : await enterOwn(port);
  return { address: `http://127.0.0.1:${port}`, leave: presence.leave };
}

async function enterTunnel(port: number): Promise<Presence> {
  const presence = await enter(port);
  if (presence?.proof) return presence;
  return fail(`No local service answers through the tunnel on port ${port}. Is the tunnel up, and the service running at its other end?`);
}

async function enterOwn(port: number): Promise<Presence> {
  const folder = process.env.ORVANE_SERVICE_DATA ?? join(root, '.cache/service');
  try {
    closeFolder(folder);
  } catch (error) {
    fail(`The local service can't keep its data: ${(error as Error).message}. Choose another folder: ORVANE_SERVICE_DATA=FOLDER npm start`);
  }
  let presence = await enter(port);
  if (!presence) {
    console.log(`Starting the local service on port ${port} …`);
    const log = join(folder, 'service.log');
    const output = openSync(log, 'a');
    spawn(process.execPath, [join(root, 'dist/service/cli.js'), `--port=${port}`, `--data-dir=${folder}`], {
      detached: true,
      stdio: ['ignore', output, output],
    }).unref();
    for (let tries = 0; tries < 100 && !presence; tries++) {
      await delay(100);
      presence = await enter(port);
    }
    if (!presence) fail(`The local service did not start. ${log} says why.`);
  }
  if (!isOurs(presence, port, folder)) {
    fail(`Port ${port} is taken by another program, or by the service of another Orvane. Choose a free one: ORVANE_SERVICE_PORT=18740 npm start`);
  }
  return presence;
}

/** A place at the service, which stays as long as somebody has one. So whoever has proved itself can't be replaced unseen. */
interface Presence {
  question: string;
  proof?: string;
  leave(): void;
}

/** Goes to whatever answers on the port, if anything does, and tells it nothing but a question. */
function enter(port: number): Promise<Presence | undefined> {
  const question = randomUUID();
  return new Promise((resolve) => {
    const request = get({ host: '127.0.0.1', port, path: `${PRESENCE_PATH}?question=${question}`, timeout: 5000 });
    const leave = () => void request.destroy();
    request.once('response', ({ headers }) => {
      request.setTimeout(0);
      resolve({ question, proof: headers[PROOF_HEADER]?.toString(), leave });
    });
    request.once('timeout', leave);
    request.on('error', ({ code }: NodeJS.ErrnoException) => resolve(code === 'ECONNREFUSED' ? undefined : { question, leave }));
  });
}

/** Whether it has the key from our own folder. Nobody gets anything else from us before. */
function isOurs({ question, proof }: Presence, port: number, folder: string): boolean {
  try {
    return proof === proofOf(readFileSync(join(folder, PROOF_KEY), 'utf8'), question, port);
  } catch {
    // Our service has never run.
    return false;
  }
}
