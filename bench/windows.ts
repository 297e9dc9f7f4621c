import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { connect } from 'puppeteer-core';
import { freePort } from '../test/support/freePort';
import { commandLine, family, memoryOf } from './processes';

const CLIENT = join(dirname(process.argv[1]!), '../main/main.js');

/** Has something to paint, in a `main` like the client's pages, and nothing else. */
const EMPTY_PAGE = 'data:text/html,<title>Empty</title><main>.</main>';

/** The client's browser starts without a window and is steered; the bare one is not. */
const STEERING = ['--no-startup-window', '--remote-debugging-pipe'];

/** Opens the client, or the same browser with the same switches and one empty window. Both keep their profiles. */
export class Windows {
  #browser: string[] = [];

  private constructor(private readonly folder: string) {}

  /** The first start of each makes its profile and isn't like the others. */
  static async prepare(): Promise<Windows> {
    if (process.platform !== 'linux') throw new Error('This is measured on Linux only.');
    const windows = new Windows(await mkdtemp(join(tmpdir(), 'orvane-bench-')));
    const client = await windows.client();
    await client.painted();
    windows.#browser = client.commands().find((command) => command.includes(STEERING[1]!))!;
    await client.close();
    const empty = await windows.empty();
    await empty.painted();
    await empty.close();
    return windows;
  }

  async client(): Promise<OpenWindow> {
    const port = await freePort();
    const args = [CLIENT, `--user-data-dir=${join(this.folder, 'client')}`, `--remote-debugging-port=${port}`];
    return new OpenWindow(process.execPath, args, port);
  }

  async empty(): Promise<OpenWindow> {
    const port = await freePort();
    const [program, ...switches] = this.#browser.filter((each) => !STEERING.includes(each));
    // Of a switch that is given twice the last one counts.
    const own = [`--user-data-dir=${join(this.folder, 'empty')}`, `--remote-debugging-port=${port}`, `--app=${EMPTY_PAGE}`];
    return new OpenWindow(program!, [...switches, ...own], port);
  }

  async remove(): Promise<void> {
    await rm(this.folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
  }
}

export class OpenWindow {
  readonly #start = Date.now();
  readonly #process: ChildProcess;

  constructor(
    program: string,
    args: readonly string[],
    private readonly port: number,
  ) {
    this.#process = spawn(program, args, { stdio: 'ignore' });
  }

  /** Milliseconds from the start of the process until everything in the window was painted. */
  async painted(): Promise<number> {
    // The browser remembers it; whoever asks earlier slows the start down.
    await delay(3000);
    const browser = await connect({ browserURL: `http://127.0.0.1:${this.port}`, defaultViewport: null });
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

  /** Programs and arguments of the process and all that it has started. */
  commands(): string[][] {
    return family(this.#process.pid!).map(commandLine);
  }

  /** Megabytes of the process and all that it has started. */
  memory(): number {
    return memoryOf(family(this.#process.pid!));
  }

  async close(): Promise<void> {
    const ended = once(this.#process, 'exit');
    this.#process.kill('SIGTERM');
    await ended;
  }
}
