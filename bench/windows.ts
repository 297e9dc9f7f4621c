import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { type Browser, connect } from 'puppeteer-core';
import { debuggerOf } from '../test/support/debuggerOf';
import { commandLine, family, memoryOf } from './processes';

const CLIENT = join(dirname(process.argv[1]!), '../main/main.js');

/** Has something to paint, in a `main` like the client's pages, and nothing else. */
const EMPTY_PAGE = 'data:text/html,<title>Empty</title><main>.</main>';

/** The client's browser starts without a window and is steered; the bare one is not. */
const STEERING = ['--no-startup-window', '--remote-debugging-pipe'];

/** Some networks need certificates of their own. Node reads them for 30 ms before it runs anything, whatever the program. */
const ENVIRONMENT = { ...process.env, NODE_EXTRA_CA_CERTS: undefined };

/** Opens the client, or the same browser with the same switches and one empty window. Both keep their profiles. */
export class Windows {
  #browser: string[] = [];
  readonly #opened: OpenWindow[] = [];

  private constructor(private readonly folder: string) {}

  /** Ends whatever `use` leaves open. */
  static async lend(use: (windows: Windows) => Promise<void>): Promise<void> {
    if (process.platform !== 'linux') throw new Error('This is measured on Linux only.');
    const windows = new Windows(await mkdtemp(join(tmpdir(), 'orvane-bench-')));
    try {
      await windows.#prepare();
      await use(windows);
    } finally {
      await Promise.all(windows.#opened.map((window) => window.close()));
      await rm(windows.folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
    }
  }

  /** The first start of each makes its profile and isn't like the others. */
  async #prepare(): Promise<void> {
    const client = this.client();
    await client.painted();
    this.#browser = client.commands().find((command) => command.includes(STEERING[1]!))!;
    await client.close();
    const empty = this.empty();
    await empty.painted();
    await empty.close();
  }

  client(): OpenWindow {
    return this.#open([process.execPath, CLIENT], 'client', 'client/browser');
  }

  empty(): OpenWindow {
    const command = this.#browser.filter((each) => !STEERING.includes(each));
    // Without a screen the client's windows have the browser's tabs too, which cost time and memory.
    const hasTabs = command.some((each) => each.startsWith('--headless'));
    return this.#open(command, 'empty', 'empty', hasTabs ? EMPTY_PAGE : `--app=${EMPTY_PAGE}`);
  }

  /** Of a switch that the browser is given twice the last one counts. */
  #open([program, ...args]: string[], userData: string, profile: string, ...more: string[]): OpenWindow {
    const own = [`--user-data-dir=${join(this.folder, userData)}`, '--remote-debugging-port=0'];
    const window = new OpenWindow(program!, [...args, ...own, ...more], join(this.folder, profile));
    this.#opened.push(window);
    return window;
  }
}

export class OpenWindow {
  readonly #start = Date.now();
  readonly #process: ChildProcess;

  constructor(
    program: string,
    args: readonly string[],
    private readonly profile: string,
  ) {
    this.#process = spawn(program, args, { stdio: 'ignore', env: ENVIRONMENT });
  }

  /** Milliseconds from the start of the process until everything in the window was painted. */
  async painted(): Promise<number> {
    const browser = await this.#connect();
    try {
      const target = await browser.waitForTarget((each) => each.type() === 'page' && !each.url().startsWith('chrome'));
      const page = (await target.page())!;
      await page.waitForSelector('main');
      const time = await page.evaluate(
        () =>
          new Promise<number>((resolve) => {
            const observer = new PerformanceObserver((list) =>
              resolve(performance.timeOrigin + list.getEntries().at(-1)!.startTime),
            );
            observer.observe({ type: 'largest-contentful-paint', buffered: true });
          }),
      );
      return time - this.#start;
    } finally {
      await browser.disconnect();
    }
  }

  /** The browser remembers when it painted; whoever asks earlier slows the start down. */
  async #connect(): Promise<Browser> {
    await delay(3000);
    return connect({ browserURL: await debuggerOf(this.profile), defaultViewport: null });
  }

  /** Programs and arguments of the process and all that it has started. */
  commands(): string[][] {
    return family(this.#process.pid!).map(commandLine);
  }

  /** Megabytes of the process and all that it has started. */
  memory(): number {
    return memoryOf(family(this.#process.pid!));
  }

  async close(): Promise<void> {
    if (this.#process.exitCode !== null) return;
    const ended = once(this.#process, 'exit');
    this.#process.kill('SIGTERM');
    await ended;
  }
}
