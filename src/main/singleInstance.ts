import { createHash } from 'node:crypto';
import { rename, rm } from 'node:fs/promises';
import { connect, createServer, type Server } from 'node:net';
import { tmpdir, userInfo } from 'node:os';
import { join } from 'node:path';

export interface Instance {
  /** Another start with the same user-data folder: its arguments. Starts that came before this is set are kept. */
  onSecondStart(listener: (args: string[]) => void): void;
  release(): Promise<void>;
}

/**
 * One running client a user-data folder. Gives the lock, or nothing when another client holds it; that one is then
 * told this start's arguments. The lock is a local socket, so the system frees it however its holder ends.
 */
export async function claimInstance(userData: string, args: readonly string[]): Promise<Instance | null> {
  const address = lockAddress(userData);
  for (;;) {
    const server = await listen(address);
    if (server) return instance(server, address);
    if (await tell(address, args)) return null;
    await removeDead(address);
  }
}

function lockAddress(userData: string): string {
  const id = createHash('sha256').update(userData).digest('hex').slice(0, 16);
  // Socket paths are short by rule (about 100 bytes), user-data paths are not.
  return process.platform === 'win32' ? `\\\\.\\pipe\\orvane-${id}` : join(tmpdir(), `orvane-${userInfo().uid}-${id}.lock`);
}

function listen(address: string): Promise<Server | null> {
  return new Promise((resolve, reject) => {
    // The other side ends its half when it has said everything; the answer goes back on the other half.
    const server = createServer({ allowHalfOpen: true });
    server.once('error', (error: NodeJS.ErrnoException) => (error.code === 'EADDRINUSE' ? resolve(null) : reject(error)));
    server.listen(address, () => resolve(server));
  });
}

/** True when a running client took the arguments. */
function tell(address: string, args: readonly string[]): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address, () => socket.end(JSON.stringify(args)));
    socket.setTimeout(5000, () => socket.destroy());
    socket.once('data', () => resolve(true));
    socket.once('error', () => resolve(false));
    socket.once('close', () => resolve(false));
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

function instance(server: Server, address: string): Instance {
  let listener: ((args: string[]) => void) | undefined;
  const waiting: string[][] = [];
  server.on('connection', (socket) => {
    let text = '';
    socket.setEncoding('utf8').on('error', () => socket.destroy());
    socket.on('data', (part: string) => {
      text += part;
      if (text.length > 65536) socket.destroy();
    });
    socket.on('end', () => {
      let args: unknown;
      try {
        args = JSON.parse(text);
      } catch {
        return;
      }
      if (!Array.isArray(args) || !args.every((arg) => typeof arg === 'string')) return;
      socket.end('ok');
      if (listener) listener(args);
      else waiting.push(args);
    });
  });
  server.unref();
  return {
    onSecondStart(next) {
      listener = next;
      for (const args of waiting.splice(0)) next(args);
    },
    release: async () => {
      await new Promise((resolve) => server.close(resolve));
      await rm(address, { force: true });
    },
  };
}
