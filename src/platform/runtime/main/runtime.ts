import type { IncomingMessage, ServerResponse } from 'node:http';
import { join } from 'node:path';
import type { Duplex } from 'node:stream';
import type { Protocol } from 'devtools-protocol';
import { WebSocketServer } from 'ws';
import { Events } from '../common/events';
import { ASK_NOW_PATH, LINE_PATH, MAX_MESSAGE, PROTOCOL, SECRET_HEADER } from '../common/wire';
import { soundBounds } from './bounds';
import { type Browser, CRASHES, EXTENSION_FOLDER } from './browser';
import { BrowserProxy } from './browserProxy';
import { CookieJar } from './cookies';
import { DesktopWindows } from './desktop';
import { Downloads } from './downloads';
import { openExternally, openFile, showInFolder } from './external';
import { MessageTable } from './messages';
import { openAtLogin, opensAtLogin } from './openAtLogin';
import { watchScreenLock } from './screenLock';
import { ComputerScreens } from './screens';
import { Server } from './server';
import { SessionTray } from './tray';
import type { AppWindow, Dispose, Proxy, Runtime, RuntimeOptions, Tray, TrayOptions, WindowOptions } from './types';
import { BrowserWindow, type WindowHost } from './window';
import { hasX11, X11Session } from './x11Session';

/** Granted to the application's pages without a question. */
const PERMISSIONS = ['camera', 'microphone', 'clipboard-read', 'window-management'];

/** Milliseconds that the browser may take to open a window, on the slowest machine. */
const OPENING = 60_000;

/** In UTF-8 a character takes up to three bytes. */
const MAX_BYTES = 3 * MAX_MESSAGE;

export class BrowserRuntime implements Runtime {
  readonly userData: string;
  readonly pages: string;
  readonly crashDumps: string;
  readonly messages: MessageTable;
  readonly server: Server;
  readonly cookies: CookieJar;
  readonly screens: ComputerScreens;
  readonly #windows = new Map<number, BrowserWindow>();
  readonly #sockets = new WebSocketServer({ noServer: true, maxPayload: MAX_BYTES, handleProtocols: () => PROTOCOL });
  readonly #events: Events<{ allWindowsClosed: []; quit: [] }>;
  readonly #downloads: Downloads;
  readonly #proxy: BrowserProxy;
  /** Windows whose page isn't ready yet. */
  readonly #loading = new Set<Promise<void>>();
  #x11: Promise<X11Session | undefined> | undefined;
  #lastId = 0;

  constructor(
    private readonly options: RuntimeOptions,
    private readonly browser: Browser,
  ) {
    const { userData, pages, log, sources = [] } = options;
    this.userData = userData;
    this.pages = pages;
    // The browser's own names for the dumps that nobody has sent.
    this.crashDumps = join(userData, CRASHES, process.platform === 'win32' ? 'reports' : 'pending');
    this.messages = new MessageTable(log);
    this.#events = new Events((error) => log.error('event of the runtime:', error));
    this.server = new Server({
      portFile: join(userData, 'port'),
      sources,
      log,
      upgrade: (request, socket, head) => this.#connect(request, socket, head),
      admit: () => this.cookies.giveOwn(),
    });
    this.server.mount(this.server.host, '/', pages);
    this.server.mount(this.server.host, ASK_NOW_PATH, (request, response) => this.#askNow(request, response));
    this.#downloads = new Downloads(browser.devtools.browser, {
      folder: join(userData, 'downloads'),
      headless: options.headless ?? false,
      log,
    });
    this.#proxy = new BrowserProxy(browser.devtools, join(userData, EXTENSION_FOLDER), () => Promise.all(this.#loading));
    const page = () => {
      const window = this.#find((one) => one.canOpenWindows);
      return window?.sessionId ? browser.devtools.session(window.sessionId) : undefined;
    };
    this.cookies = new CookieJar(browser.devtools.browser, this.server, page);
    const windows = async () => (this.#hasDesktop ? this.#findX11() : undefined);
    // With Wayland, X11 sees nothing but its own programs.
    const session = async () => (process.env.WAYLAND_DISPLAY ? undefined : windows());
    const ownWindows = async () => {
      const ids = [...this.#windows.values()].map(async (window) => [(await window.desktopId) ?? 0, window.id] as const);
      return new Map(await Promise.all(ids));
    };
    this.screens = new ComputerScreens({ session, windows, page, ownWindows, origin: () => this.server.origin });
  }

  async start(): Promise<void> {
    const { devtools } = this.browser;
    const { browser } = devtools;
    const attached: Promise<unknown>[] = [];
    browser.on('Target.attachedToTarget', (event) => attached.push(this.#attach(event)));
    browser.on('Target.detachedFromTarget', ({ sessionId }) => {
      devtools.endSession(sessionId, 'the window is closed');
      this.#find((window) => window.sessionId === sessionId)?.detached();
    });
    browser.on('Target.targetCrashed', ({ targetId, status }) => {
      this.#find((window) => window.targetId === targetId)?.crashed(status);
    });
    void this.browser.ended.then(() => this.#end());
    await this.server.listen();
    const autoAttach = browser.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'page' }],
    });
    browser.post('Target.setDiscoverTargets', { discover: true, filter: [{ type: 'page' }] });
    // A window may have come before the first command: its page must not come before its secret.
    const prepared = autoAttach.then(() => Promise.all(attached));
    this.server.openAfter(prepared);
    for (const name of PERMISSIONS) {
      browser.post('Browser.setPermission', { origin: this.server.origin, permission: { name }, setting: 'granted' });
    }
    // There is time while the browser starts; later the first page would wait for it.
    if (this.#hasDesktop) void this.#findX11();
  }

  get #hasDesktop(): boolean {
    return !this.options.headless && hasX11();
  }

  get #hasBus(): boolean {
    return !this.options.headless && process.platform === 'linux' && Boolean(process.env.DBUS_SESSION_BUS_ADDRESS);
  }

  get windows(): readonly AppWindow[] {
    return [...this.#windows.values()];
  }

  async openWindow(wanted: WindowOptions): Promise<AppWindow> {
    await this.#proxy.settled;
    const options = soundBounds(wanted);
    const opener = this.#find((window) => window.canOpenWindows);
    const window = new BrowserWindow(++this.#lastId, options, this.#host());
    this.#windows.set(window.id, window);
    const loaded = new Promise<void>((resolve) => {
      window.once('ready', resolve);
      window.once('closed', resolve);
    }).then(() => void this.#loading.delete(loaded));
    this.#loading.add(loaded);
    const timer = setTimeout(() => window.fail(new Error('The browser opens no window.')), OPENING);
    this.#open(window, options, opener).catch((error: Error) => window.fail(error));
    try {
      await window.opened;
    } finally {
      clearTimeout(timer);
    }
    return window;
  }

  useProxy(proxy: Promise<Proxy | undefined>): Promise<void> {
    return this.#proxy.use(proxy);
  }

  openExternally(address: string): Promise<void> {
    return openExternally(address);
  }

  openFile(path: string): Promise<void> {
    return openFile(path);
  }

  showInFolder(path: string): Promise<void> {
    return showInFolder(path);
  }

  openTray(options: TrayOptions): Tray {
    const { log } = this.options;
    const readPicture = async (picture: Buffer, size: number) =>
      this.#find((window) => window.canOpenWindows)?.readPicture(picture, size);
    const tray = new SessionTray(options, { readPicture, log });
    if (this.#hasBus) tray.open().catch((error: Error) => log.warn('no tray:', error.message));
    return tray;
  }

  openAtLogin(on: boolean, command: readonly string[]): Promise<void> {
    return openAtLogin(on, command);
  }

  opensAtLogin(program: string): Promise<boolean> {
    return opensAtLogin(program);
  }

  onScreenLock(listener: (isLocked: boolean) => void): Dispose {
    return this.#hasBus ? watchScreenLock(listener, this.options.log) : () => undefined;
  }

  async renewSound(): Promise<void> {
    const { processInfo } = await this.browser.devtools.browser.send('SystemInfo.getProcessInfo');
    // The browser's helper for sound has lost the server for good. Another one starts as soon as it's needed.
    for (const { type, id } of processInfo) if (type.startsWith('audio.')) process.kill(id);
  }

  on(event: 'allWindowsClosed' | 'quit', listener: () => void): Dispose {
    return this.#events.on(event, listener);
  }

  async quit(): Promise<void> {
    await this.browser.quit();
    await this.server.close();
  }

  async #open(window: BrowserWindow, options: WindowOptions, opener?: BrowserWindow): Promise<void> {
    if (opener) return opener.openPopup(window, options);
    // The browser forgets such cookies with its last window.
    if (window.id > 1) await this.cookies.giveOwn();
    if (this.options.headless) {
      await this.browser.devtools.browser.send('Target.createTarget', { url: window.address, newWindow: true });
    } else {
      await this.browser.openAppWindow(window.address);
    }
  }

  #host(): WindowHost {
    return {
      browser: this.browser.devtools.browser,
      table: this.messages,
      log: this.options.log,
      origin: this.server.origin,
      downloads: this.#downloads,
      proxy: this.#proxy,
      keepsFrames: !this.options.headless && !this.#hasDesktop,
      desktop: this.#hasDesktop
        ? async () => {
            const session = await this.#findX11();
            return session && new DesktopWindows(session);
          }
        : undefined,
      screenChanged: () => {
        for (const window of this.#windows.values()) void window.fit();
      },
      closed: (window) => {
        this.#windows.delete(window.id);
        if (this.#windows.size === 0) this.#events.emit('allWindowsClosed');
      },
    };
  }

  #findX11(): Promise<X11Session | undefined> {
    this.#x11 ??= X11Session.open(() => (this.#x11 = undefined)).catch((error: unknown) => {
      this.options.log.warn('no X11 desktop:', error);
      return undefined;
    });
    return this.#x11;
  }

  #find(test: (window: BrowserWindow) => boolean): BrowserWindow | undefined {
    return [...this.#windows.values()].find(test);
  }

  /** Every page that the browser opens comes by here and stands still. Those that nobody asked for go again. */
  #attach({ sessionId, targetInfo, waitingForDebugger }: Protocol.Target.AttachedToTargetEvent): Promise<unknown> {
    if (targetInfo.type !== 'page') return Promise.resolve();
    const { devtools } = this.browser;
    const { targetId } = targetInfo;
    const window = this.#find((one) => one.matches(targetInfo));
    const prepared = window?.attach(targetId, devtools.session(sessionId));
    if (prepared) return waitingForDebugger ? Promise.resolve() : prepared;
    this.options.log.warn('refused a window that a page opened');
    devtools.browser.post('Target.closeTarget', { targetId });
    // It may share the process of the page that opened it, which would stand still with it.
    devtools.session(sessionId).post('Runtime.runIfWaitingForDebugger');
    return Promise.resolve();
  }

  #bySecret(secret: unknown): BrowserWindow | undefined {
    return this.#find((window) => window.page.secret === secret);
  }

  #connect(request: IncomingMessage, socket: Duplex, head: Buffer): void {
    const [protocol, secret] = request.headers['sec-websocket-protocol']?.split(/, */) ?? [];
    const window = this.#bySecret(secret);
    if (request.url !== LINE_PATH || protocol !== PROTOCOL || !window) {
      this.options.log.warn('refused a line without a valid secret');
      socket.end('HTTP/1.1 403 Forbidden\r\nconnection: close\r\n\r\n');
      return;
    }
    this.#sockets.handleUpgrade(request, socket, head, (line) => void window.page.connect(line));
  }

  async #askNow(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const window = this.#bySecret(request.headers[SECRET_HEADER]);
    if (!window) {
      this.options.log.warn('refused a request without a valid secret');
      response.writeHead(403).end();
      return;
    }
    const chunks: Buffer[] = [];
    let size = 0;
    for await (const chunk of request as AsyncIterable<Buffer>) {
      size += chunk.length;
      if (size > MAX_BYTES) {
        response.writeHead(413).end();
        return;
      }
      chunks.push(chunk);
    }
    const answer = await window.page.answerNow(Buffer.concat(chunks).toString());
    response.writeHead(200, { 'content-type': 'application/json', 'cache-control': 'no-store' }).end(answer);
  }

  #end(): void {
    for (const window of this.#windows.values()) window.fail(new Error(this.browser.epitaph));
    void this.#x11?.then((session) => session?.close());
    this.#events.emit('quit');
  }
}
