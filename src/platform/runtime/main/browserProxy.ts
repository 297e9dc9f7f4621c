import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { EXTENSION } from './browser';
import type { DevTools, Session } from './devtools';
import type { Proxy } from './types';

/** Milliseconds. */
const LONGEST_LOAD = 10_000;
/** With the first worker; busy computers take seconds to start one, so the next ones get more. */
const PATIENCE = 5_000;

const MANIFEST = {
  ...EXTENSION,
  permissions: ['proxy', 'storage', 'webRequest', 'webRequestAuthProvider'],
  host_permissions: ['<all_urls>'],
  background: { service_worker: 'worker.js' },
};

/** What the proxy has refused once it would refuse for ever. */
const WORKER = `
const told = new Set();
chrome.webRequest.onAuthRequired.addListener(
  async ({ isProxy, requestId }, answer) => {
    if (!isProxy) return answer({});
    const { authCredentials } = told.has(requestId) ? {} : await chrome.storage.session.get('authCredentials');
    told.add(requestId);
    answer(authCredentials ? { authCredentials } : { cancel: true });
  },
  { urls: ['<all_urls>'] },
  ['asyncBlocking'],
);`;

const USE = `async function (singleProxy, authCredentials) {
  await chrome.storage.session.set({ authCredentials });
  if (singleProxy) await chrome.proxy.settings.set({ value: { mode: 'fixed_servers', rules: { singleProxy } }, scope: 'regular' });
  else await chrome.proxy.settings.clear({ scope: 'regular' });
}`;

/**
 * The way of the browser's own connections. While it runs, only an extension can change it. The browser's only one can do
 * nothing until the first proxy is named, and again after the next start. This computer's own addresses are reached directly.
 */
export class BrowserProxy {
  #worker?: Promise<Session>;
  /** The workers that were asked so far. */
  readonly #asked = new Set<string>();
  #chosen: Promise<Proxy | undefined> = Promise.resolve(undefined);
  #used: Promise<void> = Promise.resolve();

  constructor(
    private readonly devtools: DevTools,
    /** Of the extension. */
    private readonly folder: string,
    /** Settles when no page is loading: one may stand still for good if the extension comes meanwhile. */
    private readonly pagesLoaded: () => Promise<unknown>,
  ) {}

  /** Settles when new connections go the way that was chosen last, whether or not it could be had. */
  get settled(): Promise<unknown> {
    return this.#used.catch(() => undefined);
  }

  /** Settles when new connections go the way that was chosen last. Fails if it can't be had, also when tried once more. */
  async ready(): Promise<void> {
    await this.#used.catch(() => this.use(this.#chosen));
  }

  /** Without a proxy the browser goes as the system says. */
  use(proxy: Promise<Proxy | undefined>): Promise<void> {
    this.#chosen = proxy;
    return (this.#used = this.settled.then(async () => this.#lead(await proxy)));
  }

  async #lead(proxy?: Proxy): Promise<void> {
    if (!proxy) return this.#asked.size ? this.#tell() : undefined;
    const { protocol, hostname, port } = new URL(proxy.address);
    const scheme = protocol.slice(0, -1);
    const server = { scheme, host: hostname, port: Number(port) || (scheme === 'https' ? 443 : 80) };
    await this.#tell(server, proxy.username ? { username: proxy.username, password: proxy.password } : undefined);
  }

  /** Now and then a worker that has just started never answers. Another one does. */
  async #tell(...values: unknown[]): Promise<void> {
    let cause: unknown;
    for (let tries = 1; tries <= 3; tries++) {
      try {
        const worker = await (this.#worker ??= this.#load());
        const answer = worker.call(USE, ...values).then(() => true);
        if (await Promise.race([answer, delay(tries * PATIENCE, false, { ref: false })])) return;
      } catch (error) {
        cause = error;
      }
      this.#worker = undefined;
    }
    throw new Error('The extension for the proxy does not answer.', { cause });
  }

  async #load(): Promise<Session> {
    await writeFile(join(this.folder, 'worker.js'), WORKER);
    await writeFile(join(this.folder, 'manifest.json'), JSON.stringify(MANIFEST));
    await Promise.race([this.pagesLoaded(), delay(LONGEST_LOAD, undefined, { ref: false })]);
    const { browser } = this.devtools;
    const { id } = await browser.send('Extensions.loadUnpacked', { path: this.folder });
    for (const deadline = Date.now() + 10_000; Date.now() < deadline; await delay(20)) {
      const { targetInfos } = await browser.send('Target.getTargets', { filter: [{ type: 'service_worker' }] });
      // One of before may still be there and answer, but what it is told later has no effect.
      const worker = targetInfos.find(({ url, targetId }) => url.startsWith(`chrome-extension://${id}/`) && !this.#asked.has(targetId));
      if (!worker) continue;
      this.#asked.add(worker.targetId);
      // It stays awake while somebody is attached.
      const { sessionId } = await browser.send('Target.attachToTarget', { targetId: worker.targetId, flatten: true });
      const session = this.devtools.session(sessionId);
      // What it was asked is never answered then.
      session.on('Inspector.targetCrashed', () => this.devtools.endSession(sessionId, 'the worker has ended'));
      return session;
    }
    throw new Error('The extension for the proxy does not start.');
  }
}
