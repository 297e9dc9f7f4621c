import { spawn } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { closeSync, openSync, readFileSync } from 'node:fs';
import { get } from 'node:http';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { DEFAULT_PORT, PRESENCE_PATH } from '@/common/serviceAddresses';
import { closeFolder } from '@/platform/files/main/closeFolder';
import { PROOF_HEADER, PROOF_KEY, proofOf } from '../service/proof';
import { fail, root } from './process';

/** Where our own service keeps its data. */
const folder = process.env.ORVANE_SERVICE_DATA ?? join(root, '.cache/service');

/** Milliseconds in which a service has to answer that was just started. */
const PATIENCE = 10_000;

/**
 * Joins the running local service, or starts it, and gives its address; with `ORVANE_TUNNEL` the one at the tunnel's other
 * end, whosever it is. From then on this process has a place there, and takes a new one whenever the service has been away.
 */
export async function joinService(): Promise<string> {
  const port = Number(process.env.ORVANE_SERVICE_PORT || DEFAULT_PORT);
  if (!Number.isInteger(port) || port < 1 || port > 65535) {
    fail(`ORVANE_SERVICE_PORT takes a port number from 1 to 65535, not "${process.env.ORVANE_SERVICE_PORT}".`);
  }
  const takePlace = process.env.ORVANE_TUNNEL ? enterTunnel : enterOwn;
  void stay(await takePlace(port), () => takePlace(port, true));
  return `http://127.0.0.1:${port}`;
}

async function stay(place: Place, comeBack: () => Promise<Place>): Promise<never> {
  for (;;) {
    await place.lost;
    place = await comeBack();
  }
}

/** `again`: a client is running, which needs it. So it is for the next function, too. */
async function enterTunnel(port: number, again = false): Promise<Place> {
  for (;;) {
    if (again) await delay(1000);
    const found = await enter(port);
    if (typeof found === 'object') {
      if (again || !isOurs(found, port)) return found;
      fail(`Port ${port} leads to the local service of this computer, not through the tunnel. Close the clients that use it, and open the tunnel again.`);
    }
    if (!again) fail(`No local service answers through the tunnel on port ${port}. Is the tunnel up, and the service running at its other end?`);
  }
}

async function enterOwn(port: number, again = false): Promise<Place> {
  try {
    closeFolder(folder);
  } catch (error) {
    const reason = `The local service can't keep its data: ${(error as Error).message}.`;
    refuse(reason, port, await enter(port), join(homedir(), 'orvane-service'));
  }
  let log: string | undefined;
  let since = Date.now();
  for (;;) {
    const found = await enter(port);
    if (typeof found === 'object' && isOurs(found, port)) return found;
    if (found === 'nobody' && !log) {
      log = startOwn(port);
      since = Date.now();
    }
    const isLate = Date.now() - since > PATIENCE;
    const isSilent = found === 'nobody' || found === 'silence';
    if (isSilent && isLate && log) fail(`The local service did not start. ${log} says why.`);
    // Silence alone is no reason to end a client: a service that has crashed may take its time.
    if (!isSilent || (isLate && !again)) {
      const reason = `Port ${port} is taken by another program, or by the service of another Orvane.`;
      if (again) fail(`${reason} The client has ended, so that it tells nothing there.`);
      refuse(reason, port, found);
    }
    await delay(100);
  }
}

/** Names the starts that work at once beside what was `found` on the port, with what was chosen for this one. */
function refuse(reason: string, port: number, found: Found, data = process.env.ORVANE_SERVICE_DATA): never {
  const at = (place: number) => `${place === DEFAULT_PORT ? '' : `ORVANE_SERVICE_PORT=${place} `}npm start`;
  const own = `${data ? `ORVANE_SERVICE_DATA="${data}" ` : ''}${at(found === 'nobody' ? port : port + 10)}`;
  const theirs = `\nOr join the one that runs, if you trust its owner, who can read the chats: ORVANE_TUNNEL=1 ${at(port)}`;
  fail(`${reason} Start a service of your own: ${own}${typeof found === 'object' ? theirs : ''}`);
}

/** Gives the file that tells how it goes. */
function startOwn(port: number): string {
  console.log(`Starting the local service on port ${port} …`);
  const log = join(folder, 'service.log');
  const output = openSync(log, 'a');
  spawn(process.execPath, [join(root, 'dist/service/cli.js'), `--port=${port}`, `--data-dir=${folder}`], {
    detached: true,
    stdio: ['ignore', output, output],
  }).unref();
  closeSync(output);
  return log;
}

/** A place at the service, which stays as long as somebody has one. So whoever has proved itself can't be replaced unseen. */
interface Place {
  question: string;
  proof: string;
  lost: Promise<unknown>;
}

type Found = Place | 'stranger' | 'silence' | 'nobody';

/**
 * Goes to whatever is on the port, and tells it nothing but a question. A stranger answers without a proof; a service that is
 * ending, or being started, doesn't answer.
 */
function enter(port: number): Promise<Found> {
  const question = randomUUID();
  return new Promise((resolve) => {
    // Without the usual agent, which may have been told of a proxy.
    const request = get({ host: '127.0.0.1', port, path: `${PRESENCE_PATH}?question=${question}`, timeout: 5000, agent: false });
    request.once('response', (answer) => {
      const proof = answer.resume().headers[PROOF_HEADER]?.toString();
      request.setTimeout(0);
      if (proof) return resolve({ question, proof, lost: new Promise((end) => request.once('close', end)) });
      resolve('stranger');
      request.destroy();
    });
    request.once('timeout', () => request.destroy());
    request.on('error', ({ code }: NodeJS.ErrnoException) => {
      if (code === 'ECONNREFUSED') resolve('nobody');
      else resolve(code?.startsWith('HPE_') ? 'stranger' : 'silence'); // The former: it doesn't speak HTTP.
    });
  });
}

/** Whether it has the key from our own folder. Nobody gets anything else from us before. */
function isOurs({ question, proof }: Place, port: number): boolean {
  try {
    return proof === proofOf(readFileSync(join(folder, PROOF_KEY), 'utf8'), question, port);
  } catch {
    // Our service has never run.
    return false;
  }
}
