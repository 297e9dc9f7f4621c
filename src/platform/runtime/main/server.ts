import { randomBytes, randomInt } from 'node:crypto';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { open } from 'node:fs/promises';
import { createServer, type IncomingMessage, type Server as HttpServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { extname, join, resolve, sep } from 'node:path';
import { pipeline } from 'node:stream/promises';
import type { Duplex } from 'node:stream';
import { APPLICATION_HOST } from '../common/wire';
import { sameSecret } from './sameSecret';
import type { Dispose, PageServer, RequestHandler, RuntimeLog } from './types';

const COOKIE = 'orvane-runtime';

/** Below the ports that systems give to outgoing connections, so that the kept one is seldom taken. */
const PORTS = [15_000, 32_000] as const;

const CONTENT_TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.map': 'application/json; charset=utf-8',
  '.txt': 'text/plain; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
  '.ttf': 'font/ttf',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.ogg': 'audio/ogg',
  '.mp4': 'video/mp4',
  '.webm': 'video/webm',
  '.wasm': 'application/wasm',
};

/** The build puts a hash into the names of files whose content never changes. */
const HASHED = /-[\w-]{8}\.\w+$/;

interface Mount {
  host: string;
  prefix: string;
  handler: RequestHandler;
}

function refuse(response: ServerResponse, status: number): void {
  response.writeHead(status, { 'cache-control': 'no-store' }).end();
}

/** Answers with the files of a folder, and with nothing beside it. */
function filesOf(folder: string): RequestHandler {
  const root = resolve(folder);
  return async (request, response, path) => {
    if (request.method !== 'GET' && request.method !== 'HEAD') return refuse(response, 405);
    const file = resolve(root, `.${sep}${path}`);
    if (path.includes('\0') || !file.startsWith(root + sep)) return refuse(response, 404);
    const handle = await open(file).catch(() => undefined);
    const stat = await handle?.stat();
    if (!handle || !stat?.isFile()) {
      await handle?.close();
      return refuse(response, 404);
    }
    const extension = extname(file).toLowerCase();
    response.writeHead(200, {
      'content-type': CONTENT_TYPES[extension] ?? 'application/octet-stream',
      'content-length': stat.size,
      'cache-control': extension === '.html' ? 'no-store' : HASHED.test(file) ? 'max-age=31536000, immutable' : 'no-cache',
    });
    if (request.method === 'HEAD') {
      await handle.close();
      response.end();
    } else {
      await pipeline(handle.createReadStream(), response);
    }
  };
}

export interface ServerOptions {
  /** File that keeps the port: the pages' storage and permissions belong to it. */
  portFile: string;
  /** Further addresses that pages may load pictures, media and streams from. */
  sources: readonly string[];
  log: RuntimeLog;
  /** A page's WebSocket. Cookie, host and origin are right. */
  upgrade(request: IncomingMessage, socket: Duplex, head: Buffer): void;
  /** Gives the browser the cookie. */
  admit(): Promise<void>;
}

/** Serves the pages, on the loopback address and to our own browser only. */
export class Server implements PageServer {
  readonly host = APPLICATION_HOST;
  /** What the browser must show to be served. */
  readonly cookie = { name: COOKIE, value: randomBytes(32).toString('base64url') };
  readonly #http: HttpServer;
  readonly #mounts: Mount[] = [];
  #port = 0;
  /** The browser may ask for its first page before the page has its secret, and before it has the cookie. */
  #prepared: Promise<unknown> = Promise.resolve();
  #admitted: Promise<unknown> = Promise.resolve();
  #hasServed = false;

  constructor(private readonly options: ServerOptions) {
    this.#http = createServer((request, response) => {
      this.#answer(request, response).catch((error: unknown) => {
        // A page that goes away in the middle of a file breaks it off.
        if (!response.destroyed) options.log.error('page server:', request.url, error);
        if (response.headersSent) response.destroy();
        else refuse(response, 500);
      });
    });
    this.#http.on('upgrade', (request, socket, head) => {
      // Whoever asks may break it off at any time; nobody else listens for that yet.
      socket.on('error', () => socket.destroy());
      if (this.#isOurs(request) && request.headers.origin === this.origin) return options.upgrade(request, socket, head);
      options.log.warn('page server: refused a connection of', request.headers.origin ?? 'no page');
      // The browser forgets the cookie when its own network process ends. Its pages try again soon.
      if (request.headers.origin === this.origin) this.#admit();
      socket.end('HTTP/1.1 403 Forbidden\r\nconnection: close\r\n\r\n');
    });
  }

  get origin(): string {
    return this.originOf(APPLICATION_HOST);
  }

  originOf(host: string): string {
    return `http://${host}:${this.#port}`;
  }

  async listen(): Promise<void> {
    const { portFile } = this.options;
    let kept = 0;
    try {
      kept = Number.parseInt(readFileSync(portFile, 'utf8'), 10) || 0;
    } catch {
      // The first start.
    }
    for (let port = kept || randomInt(...PORTS); ; port = randomInt(...PORTS)) {
      try {
        await new Promise<void>((done, fail) => {
          this.#http.once('error', fail);
          this.#http.listen(port, '127.0.0.1', () => {
            this.#http.off('error', fail);
            done();
          });
        });
        break;
      } catch (error) {
        if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error;
        if (port === kept) this.options.log.warn(`page server: port ${port} is taken; what pages stored is not found again`);
      }
    }
    this.#port = (this.#http.address() as AddressInfo).port;
    if (this.#port !== kept) {
      mkdirSync(join(portFile, '..'), { recursive: true });
      writeFileSync(portFile, String(this.#port));
    }
  }

  /** Keeps requests waiting until the browser is prepared, and those without the cookie until it has that. */
  openAfter(prepared: Promise<unknown>): void {
    // A browser that ends before is told elsewhere.
    this.#prepared = prepared.catch(() => {});
    this.#admit();
  }

  mount(host: string, prefix: string, source: string | RequestHandler): Dispose {
    const mount = { host, prefix, handler: typeof source === 'string' ? filesOf(source) : source };
    this.#mounts.push(mount);
    this.#mounts.sort((a, b) => b.prefix.length - a.prefix.length);
    return () => {
      const index = this.#mounts.indexOf(mount);
      if (index >= 0) this.#mounts.splice(index, 1);
    };
  }

  async close(): Promise<void> {
    const closed = new Promise((done) => this.#http.close(done));
    this.#http.closeAllConnections();
    await closed;
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const host = request.headers.host ?? '';
    const isApplication = host === `${APPLICATION_HOST}:${this.#port}`;
    response.setHeader('content-security-policy', isApplication ? this.#policy(request) : this.#guestPolicy());
    // Such a script would outlive its page, and answer in our place without the policy.
    if (request.headers['service-worker']) return refuse(response, 403);
    if (isApplication) await this.#prepared;
    if (isApplication && !this.#isOurs(request)) {
      await this.#admitted;
      if (this.#hasServed) return refuse(response, 403);
      // Asked again, the browser sends the cookie that it has got meanwhile.
      response.writeHead(307, { location: request.url, 'cache-control': 'no-store' }).end();
      return;
    }
    let path: string;
    try {
      path = decodeURIComponent(new URL(request.url ?? '/', this.origin).pathname);
    } catch {
      return refuse(response, 400);
    }
    const mount = this.#mounts.find((one) => host === `${one.host}:${this.#port}` && path.startsWith(one.prefix));
    if (!mount) return refuse(response, 404);
    response.setHeader('x-content-type-options', 'nosniff');
    response.setHeader('referrer-policy', 'no-referrer');
    if (isApplication) {
      this.#hasServed = true;
      response.setHeader('cross-origin-resource-policy', 'same-origin');
    }
    await mount.handler(request, response, path.slice(mount.prefix.length));
  }

  #admit(): void {
    this.#admitted = this.options.admit().catch(() => {});
  }

  #isOurs(request: IncomingMessage): boolean {
    if (request.headers.host !== `${APPLICATION_HOST}:${this.#port}`) return false;
    const cookies = request.headers.cookie?.split('; ') ?? [];
    return cookies.some((cookie) => sameSecret(cookie, `${this.cookie.name}=${this.cookie.value}`));
  }

  /** What embedded pages run is their own affair. They reach their files and servers elsewhere, nothing on this computer. */
  #guestPolicy(): string {
    return `default-src 'self' 'unsafe-inline' 'unsafe-eval' data: blob: https:; frame-ancestors ${this.origin}`;
  }

  #policy({ headers }: IncomingMessage): string {
    const sources = ['https:', ...this.options.sources].join(' ');
    // Only workers with a file of their own compute with WebAssembly. No page does.
    const scripts = headers['sec-fetch-dest'] === 'worker' ? " 'wasm-unsafe-eval'" : '';
    return [
      "default-src 'self'",
      `script-src 'self'${scripts}`,
      // Element Plus places its pop-ups by style attributes.
      "style-src 'self' 'unsafe-inline'",
      "font-src 'self' data:",
      `img-src 'self' data: blob: ${sources}`,
      `media-src 'self' data: blob: ${sources}`,
      // Players fetch live streams themselves.
      `connect-src 'self' wss: ${sources}`,
      "worker-src 'self' blob:",
      `frame-src ${this.originOf('*.localhost')} ${sources}`,
      "frame-ancestors 'self'",
      "object-src 'none'",
      "base-uri 'none'",
      "form-action 'none'",
    ].join('; ');
  }
}
