import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { WINDOW_KIND } from '@/framework/common/windows';
import { connectPages, flush, log, startFramework } from '@/framework/main';
import { type AppWindow, type Runtime, startRuntime } from '@/platform/runtime/main';
import { RESULT } from './messages';

export interface PagesOptions {
  /** Further switches for the browser. */
  switches?: readonly (readonly [string, string?])[];
  debuggingPort?: number;
  /** Addresses that the pages may connect to. */
  sources?: readonly string[];
  /** Answers what the pages ask beside the framework's own. */
  serve?(messages: Runtime['messages']): void;
}

/** The desktop runtime with one window for the measuring pages of `renderer`. */
export class Pages {
  #window: AppWindow | undefined;

  private constructor(
    private readonly folder: string,
    private readonly runtime: Runtime,
  ) {}

  static async start(options: PagesOptions = {}): Promise<Pages> {
    const userData = await mkdtemp(join(tmpdir(), 'orvane-bench-'));
    startFramework(userData);
    const runtime = await startRuntime({
      ...options,
      userData,
      pages: join(dirname(process.argv[1]!), 'pages'),
      headless: true,
      log: { info: () => undefined, warn: console.warn, error: console.error },
    });
    connectPages(runtime.messages);
    options.serve?.(runtime.messages);
    runtime.server.mount(runtime.server.host, '/page/', (_request, response, name) => {
      response.setHeader('content-type', 'text/html');
      response.end(`<!doctype html><title>${name}</title><div id="app"></div><script type="module" src="/${name.split(':')[0]}.js"></script>`);
    });
    return new Pages(userData, runtime);
  }

  /** Folder of the browser's own data. */
  get profile(): string {
    return join(this.folder, 'browser');
  }

  /** Loads a page and gives what it has measured. What follows a colon in its name the page finds in its title. */
  async run(name: string, handed: Record<string, unknown> = {}): Promise<Record<string, number>> {
    const path = `page/${name}`;
    const { messages } = this.runtime;
    const result = new Promise<Record<string, number>>((resolve) => {
      const end = messages.on(RESULT, (_page, values) => {
        end();
        resolve(values);
      });
    });
    if (this.#window) {
      await this.#window.load(path);
    } else {
      const size = { width: 800, height: 600 };
      this.#window = await this.runtime.openWindow({ kind: WINDOW_KIND.MAIN, path, ...size, handOver: () => handed });
      this.#window.on('console', ({ level, text }) => level === 3 && console.error(text));
    }
    return result;
  }

  async close(): Promise<void> {
    await this.runtime.quit();
    await flush();
    // What later measures log has no folder any more.
    log.writeTo(() => undefined);
    await rm(this.folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
  }
}
