import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { connect, type Browser, type ElementHandle, type Frame, type Page } from 'puppeteer-core';
import { CLIENT_PROGRAM } from './built';
import { debuggerOf } from './debuggerOf';
import { clickOn } from './clickOn';

export interface ClientOptions {
  /** Address of the local service that this client uses. */
  service?: string;
  /** An earlier client's folder, for a restart; a new one is made and removed without it. */
  userData?: string;
  args?: readonly string[];
  env?: Record<string, string>;
  /** Another copy of the built client. */
  program?: string;
  /** Starts it by `npm start`, with the launcher's own service. */
  byLauncher?: boolean;
}

const STARTED = 'Window Ready To Show';

/** A client started as people start it, steered through the browser's debugging port. */
export class Client {
  static readonly program = CLIENT_PROGRAM;
  static readonly running = new Set<Client>();

  private constructor(
    readonly userData: string,
    readonly browser: Browser,
    readonly main: Page,
    private readonly process: ReturnType<typeof spawn>,
    private readonly output: string[],
    private readonly browserURL: string,
    private readonly program: string,
    private readonly byLauncher: boolean,
    /** How often the application has started itself again. */
    private readonly relaunches = 0,
  ) {
    Client.running.add(this);
  }

  static async start({ service, userData, args = [], env = {}, program = Client.program, byLauncher = false }: ClientOptions = {}): Promise<Client> {
    const folder = userData ?? (await mkdtemp(join(tmpdir(), 'orvane-test-')));
    const [command, ...first] = byLauncher ? ['npm', 'start', '--'] : [process.execPath, program];
    const child = spawn(command, [...first, '--headless', `--user-data-dir=${folder}`, '--remote-debugging-port=0', ...args], {
      env: { ...process.env, LC_ALL: 'en_US.UTF-8', ...(service && { ORVANE_SERVICE: service }), ...env },
      detached: byLauncher,
    });
    const output: string[] = [];
    for (const stream of [child.stdout, child.stderr]) stream.on('data', (text: Buffer) => output.push(String(text)));
    try {
      // A second debugger that comes while a page is starting can hold it up for good.
      await spoken(output, () => child.exitCode !== null, STARTED);
      const { browser, main, browserURL } = await Client.look(folder);
      return new Client(folder, browser, main, child, output, browserURL, program, byLauncher);
    } catch (error) {
      child.kill('SIGKILL');
      throw new Error(`The client did not start:\n${output.join('')}`, { cause: error });
    }
  }

  private static async look(userData: string) {
    const browserURL = await debuggerOf(join(userData, 'browser'));
    const browser = await connect({ browserURL, defaultViewport: null });
    const target = await browser.waitForTarget((each) => each.url().includes('orvane.localhost'), { timeout: 20_000 });
    const main = (await target.page())!;
    await main.waitForSelector('#app > *', { timeout: 20_000 });
    return { browser, main, browserURL };
  }

  /** The client that the application has started in its own place. */
  async relaunched(): Promise<Client> {
    await this.ended;
    Client.running.delete(this);
    const relaunches = this.relaunches + 1;
    await spoken(this.output, () => this.isSilent, STARTED, 1 + relaunches);
    const { browser, main, browserURL } = await Client.look(this.userData);
    return new Client(this.userData, browser, main, this.process, this.output, browserURL, this.program, this.byLauncher, relaunches);
  }

  /** Lets the main window's page crash. */
  async crash(): Promise<void> {
    const crashed = new Promise((resolve) => this.main.once('error', resolve));
    const session = await this.main.createCDPSession();
    // It never answers, and is lost if the debugger goes before the page has heard of it.
    session.send('Page.crash').catch(() => undefined);
    await crashed;
  }

  /** The page that has taken a crashed one's place in the main window. */
  async revived(path: string): Promise<Page> {
    // This debugger still holds the dead one.
    await this.browser.disconnect();
    const isThere = async () => {
      const pages = (await (await fetch(`${this.browserURL}/json/list`)).json()) as { url: string }[];
      return pages.some(({ url }) => url.includes(path));
    };
    while (!(await isThere())) await new Promise((resolve) => setTimeout(resolve, 50));
    const browser = await connect({ browserURL: this.browserURL, defaultViewport: null });
    return (await browser.pages()).find((page) => page.url().includes(path))!;
  }

  /** Nobody holds the output any more, neither the first process nor one that it has started. */
  private get isSilent(): boolean {
    return this.process.stdout!.closed;
  }

  /** The page of another window, as soon as it shows the route. */
  async window(route: string): Promise<Page> {
    const target = await this.browser.waitForTarget((each) => each.url().includes(route), { timeout: 20_000 });
    return (await target.page())!;
  }

  /** Waits until something of this role and name can be seen, as a person or a screen reader finds it. */
  async see(role: string, name: string, page: Page | Frame = this.main): Promise<ElementHandle> {
    const selector = `aria/${name}[role="${role}"]`;
    return (await page.waitForSelector(selector, { visible: true, timeout: 20_000 }))!;
  }

  async click(role: string, name: string, page: Page | Frame = this.main): Promise<void> {
    await clickOn(page, `aria/${name}[role="${role}"]`);
  }

  /** Closes the dialog that is open, and not its window, whose button has the same name. */
  async closeDialog(page: Page | Frame = this.main): Promise<void> {
    await clickOn(page, '::-p-aria([role="dialog"]) ::-p-aria(Close[role="button"])');
  }

  /** Settles once the controller has ended. */
  get ended(): Promise<unknown> {
    return this.process.exitCode === null ? once(this.process, 'exit') : Promise.resolve();
  }

  /** What it says from now on reaches nobody, as when a terminal is closed. */
  stopListening(): void {
    for (const output of [this.process.stdout!, this.process.stderr!]) output.destroy();
  }

  get log(): string {
    return this.output.join('');
  }

  /** What its pages show now and what it said last, for whoever reads of a failure. */
  async describe(): Promise<string> {
    const pages = await soon(this.browser.pages());
    const frames = Array.isArray(pages) ? pages.flatMap((page) => page.frames()) : [];
    const texts = await Promise.all(
      frames.map(async (frame) => {
        const text = await soon(frame.evaluate(() => document.body.innerText));
        return `${frame.url()}\n    ${shortened(text.replace(/\s+/g, ' '))}`;
      }),
    );
    // Unlike the output, it has the pages' lines too.
    const log = await readFile(join(this.userData, 'logs/main.log'), 'utf8').catch(() => this.log);
    const lines = log.trimEnd().split('\n').slice(-25);
    return ['A client showed:', ...texts, 'and its log ended:', ...lines.map((line) => line.slice(0, 300))].join('\n  ');
  }

  /** Ends the client in order and keeps its folder, for a restart. */
  async stop(): Promise<void> {
    await this.end('SIGTERM');
  }

  /** Ends it as a crash or a power cut would. */
  async kill(): Promise<void> {
    await this.end('SIGKILL');
  }

  /** Ends it and removes its folder. */
  async close(): Promise<void> {
    await this.end('SIGTERM');
    await rm(this.userData, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
  }

  private async end(signal: NodeJS.Signals): Promise<void> {
    Client.running.delete(this);
    await this.browser.disconnect();
    if (this.process.exitCode !== null || this.process.signalCode !== null) {
      if (this.isSilent) return;
      // One that it has started in its place is not this process's child, and ends like one that is being uninstalled.
      spawn(process.execPath, [this.program, `--user-data-dir=${this.userData}`, '--uninstall']);
      await once(this.process.stdout!, 'close');
      return;
    }
    const ended = once(this.process, 'exit');
    // A terminal tells the launcher and all that it has started.
    process.kill(this.byLauncher ? -this.process.pid! : this.process.pid!, signal);
    await ended;
  }
}

/** Waits until the client has said something in its log. */
async function spoken(output: readonly string[], isGone: () => boolean, text: string, times = 1): Promise<void> {
  for (const deadline = Date.now() + 30_000; output.join('').split(text).length <= times; ) {
    if (isGone() || Date.now() > deadline) throw new Error(`"${text}" was never said.`);
    await new Promise((resolve) => setTimeout(resolve, 20));
  }
}

/** Dialogs and notices stand last in a page. */
const shortened = (text: string) => (text.length > 800 ? `${text.slice(0, 200)} … ${text.slice(-600)}` : text);

/** An answer of the browser, or why there is none. */
const soon = <T>(answer: Promise<T>): Promise<T | string> =>
  Promise.race([answer, delay(3000, '(no answer)')]).catch((error: Error) => `(${error.message})`);
