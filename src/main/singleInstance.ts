import { createHash } from 'node:crypto';
import { constants, openSync } from 'node:fs';
import { rename, rm } from 'node:fs/promises';
import { connect, createServer, type Server } from 'node:net';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';

export interface Instance {
  /**
   * Another start with the same user-data folder: its arguments. The listener takes the place of the one before; starts
   * that came before the first are kept for it. One that gives false, because this client is ending, lets the other wait
   * for that end and take this client's place.
   */
  onSecondStart(listener: (args: string[]) => unknown): void;
  release(): void;
}

/** Milliseconds that a start waits for a client that neither answers nor ends. */
const PATIENCE = 15_000;

/** Bytes that a socket's path may have, less those that `removeDead` adds. */
const LONGEST_ADDRESS = 90;

/**
 * One running client a user-data folder. Gives the lock, or nothing when another client holds it; that one is then
 * told this start's arguments. The lock is a local socket, so the system frees it however its holder ends.
 */
export async function claimInstance(userData: string, args: readonly string[]): Promise<Instance | null> {
  const address = lockAddress(userData);
  for (const deadline = Date.now() + PATIENCE; Date.now() < deadline; ) {
    const server = await listen(address);
    if (server) return instance(server);
    const answer = await tell(address, args);
    if (answer === 'heard') return null;
    if (answer === 'nobody') await removeDead(address);
    else await delay(100);
  }
  throw new Error('it is running already, but does not answer. Please end it first.');
}

/** The lock lies in the user-data folder, which is the person's own: nobody else can take its place or listen there. */
function lockAddress(userData: string): string {
  if (process.platform === 'win32') {
    return `\\\\.\\pipe\\orvane-${createHash('sha256').update(userData).digest('hex').slice(0, 16)}`;
  }
  const address = join(userData, 'lock');
  if (Buffer.byteLength(address) < LONGEST_ADDRESS || process.platform !== 'linux') return address;
  // The system knows the open folder by a short name too, as long as this process lives.
  return `/proc/self/fd/${openSync(userData, constants.O_DIRECTORY)}/lock`;
}

function listen(address: string): Promise<Server | null> {
  return new Promise((resolve, reject) => {
    const server = createServer();
    server.once('error', (error: NodeJS.ErrnoException) => (error.code === 'EADDRINUSE' ? resolve(null) : reject(error)));
    server.listen(address, () => resolve(server));
  });
}

/** What comes of telling the lock's holder. One that is ending, or hangs, stays silent. */
function tell(address: string, args: readonly string[]): Promise<'heard' | 'silent' | 'nobody'> {
  return new Promise((resolve) => {
    const socket = connect(address, () => socket.write(`${JSON.stringify(args)}\n`));
    socket.setTimeout(5000, () => socket.destroy());
    socket.once('data', () => resolve('heard'));
    socket.once('error', () => resolve('nobody'));
    socket.once('close', () => resolve('silent'));
  });
}

/**
 * Removes a lock whose holder was killed. Two starts may come here at once, and the slower one may meet the lock that
 * the faster has just made: it is moved aside first, tried once more, and put back if somebody answers.
 */
async function removeDead(address: string): Promise<void> {
  if (process.platform === 'win32') return;
  const aside = `${address}.${process.pid}`;
  try {
    await rename(address, aside);
  } catch {
    return;
  }
  if (await isAlive(aside)) await rename(aside, address);
  else await rm(aside, { force: true });
}

function isAlive(address: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address, () => resolve(true));
    socket.once('error', () => resolve(false));
    socket.once('connect', () => socket.destroy());
  });
}

function instance(server: Server): Instance {
  const waiting: string[][] = [];
  let listener: (args: string[]) => unknown = (args) => waiting.push(args);
  server.on('connection', (socket) => {
    let text = '';
    socket.setEncoding('utf8').on('error', () => socket.destroy());
    socket.on('data', (part: string) => {
      text += part;
      if (text.length > 65536) socket.destroy();
      if (!text.endsWith('\n')) return;
      const args = readArguments(text);
      socket.end(args && listener(args) !== false ? 'ok' : '');
    });
  });
  server.unref();
  return {
    onSecondStart(next) {
      listener = next;
      for (const args of waiting.splice(0)) next(args);
    },
    release: () => void server.close(),
  };
}

function readArguments(text: string): string[] | undefined {
  try {
    const args: unknown = JSON.parse(text);
    return Array.isArray(args) && args.every((arg) => typeof arg === 'string') ? args : undefined;
  } catch {
    return undefined;
  }
}
