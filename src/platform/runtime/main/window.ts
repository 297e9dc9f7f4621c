import { randomUUID } from 'node:crypto';
import type { Protocol } from 'devtools-protocol';
import { Events } from '../common/events';
import { type Notice, SECRET_PROPERTY, SHOWN_FILES } from '../common/wire';
import { dragged, fitted, isInSight, placeOn, soundBounds } from './bounds';
import type { BrowserProxy } from './browserProxy';
import { consoleMessage } from './console';
import type { DesktopState, DesktopWindows } from './desktop';
import type { Session } from './devtools';
import type { Downloads } from './downloads';
import { Frames } from './frame';
import { Line } from './line';
import type { MessageTable } from './messages';
import type { Pixmap } from './tray';
import type {
  AppWindow,
  Bounds,
  Dispose,
  Frame,
  FrameOptions,
  RuntimeLog,
  SizeLimits,
  WindowEvents,
  WindowOptions,
  Wish,
} from './types';

export interface WindowHost {
  /** The browser's own session. */
  browser: Session;
  table: MessageTable;
  log: RuntimeLog;
  /** Scheme, host and port of the application's pages. */
  origin: string;
  downloads: Downloads;
  proxy: Pick<BrowserProxy, 'ready'>;
  /** The system draws a frame around every window, wanted or not. */
  keepsFrames: boolean;
  /** What only the desktop can do; absent where there is none. */
  desktop?: () => Promise<DesktopWindows | undefined>;
  /** A page has noticed it; some pages have no script that could. */
  screenChanged(): void;
  closed(window: BrowserWindow): void;
}

type WindowState = Protocol.Browser.WindowState;

/** The browser lets go of the display when the page is hidden, and for good when it goes. */
const KEEP_AWAKE = `for (const event of ['DOMContentLoaded', 'visibilitychange']) {
  document.addEventListener(event, () => document.hidden || navigator.wakeLock.request('screen').catch(() => {}));
}`;

const OPEN_POPUP = `function (address, { x, y, width, height }) {
  open(address, '_blank', ['popup,noopener,width=', width, ',height=', height, ',left=', x, ',top=', y].join(''));
}`;

const READ_SCREEN = `({
  x: screenX,
  y: screenY,
  area: { x: screen.availLeft, y: screen.availTop, width: screen.availWidth, height: screen.availHeight },
  scale: devicePixelRatio,
  width: outerWidth,
  height: outerHeight,
  bars: outerHeight - innerHeight,
})`;

/** A window's place and size, and the screen that it is on. */
interface OnScreen extends Bounds {
  /** The screen's part for windows. */
  area: Bounds;
  /** The screen's pixels for one of the page's. */
  scale: number;
  /** What the browser takes of the height. */
  bars: number;
}

const READ_PICTURE = `async function (picture, size) {
  const bytes = Uint8Array.from(atob(picture), (character) => character.charCodeAt(0));
  const context = new OffscreenCanvas(size, size).getContext('2d');
  context.drawImage(await createImageBitmap(new Blob([bytes])), 0, 0, size, size);
  return String.fromCharCode(...context.getImageData(0, 0, size, size).data);
}`;

const TAKE_FILE = `function (name) {
  const held = this.${SHOWN_FILES}?.[name] ?? [];
  const [file, ...others] = held;
  if (others.length) this.${SHOWN_FILES}[name] = others;
  else delete this.${SHOWN_FILES}?.[name];
  return file;
}`;

const CHANGE_TITLE = `async function (mark) {
  while (document.readyState === 'loading') await new Promise((done) => setTimeout(done));
  const { title } = document;
  document.title = mark;
  return title;
}`;

const RESTORE_TITLE = `function (mark, title) {
  if (document.title === mark) document.title = title;
}`;

function limitsOf({ minWidth, minHeight, maxWidth, maxHeight }: SizeLimits): SizeLimits {
  const limits = Object.entries({ minWidth, minHeight, maxWidth, maxHeight });
  return Object.fromEntries(limits.filter(([, limit]) => limit !== undefined));
}

function withoutRoute(address: string): string {
  return address.split('#', 1)[0] ?? address;
}

export class BrowserWindow implements AppWindow {
  kind: string;
  readonly page: Line;
  readonly recorded: Wish[] = [];
  /** Settles when the browser has opened the window, or can't. */
  readonly opened: Promise<void>;
  readonly #events: Events<WindowEvents>;
  #open!: { resolve(): void; reject(error: Error): void };
  #path: string;
  #route: string | undefined;
  #targetId = '';
  /** The page that opens this window. */
  #openerId: string | undefined;
  /** Addresses of the windows that this page was asked to open. */
  readonly #asked = new Set<string>();
  #session: Session | undefined;
  #frame: Promise<number> | undefined;
  #frames: Frames | undefined;
  /** What the desktop calls it, once that was needed. */
  desktopId: Promise<number | undefined> | undefined;
  #state: WindowState = 'normal';
  #stateBefore: WindowState = 'normal';
  #bounds: Bounds;
  /** As wished for; those that hold end where the screen does. */
  #limits: SizeLimits;
  #screen: OnScreen | undefined;
  /** The part for windows of the screen on which the person last had it. */
  #seenOn = '';
  #isHidden = false;
  #isFocused = false;
  #isDestroyed = false;
  #isCrashed = false;
  #isReady = false;
  #isArranged = false;
  #loads = 0;
  #nextLook: NodeJS.Timeout | undefined;
  /** Where the page is about to go. Without it, its wish to unload means closing. */
  #leavingFor: string | undefined;

  constructor(
    readonly id: number,
    private readonly options: WindowOptions,
    private readonly host: WindowHost,
  ) {
    this.kind = options.kind;
    this.#path = options.path;
    this.#route = options.route;
    const { x = 0, y = 0, width, height } = options;
    this.#bounds = { x, y, width, height };
    this.#limits =
      options.resizable === false ? { minWidth: width, minHeight: height, maxWidth: width, maxHeight: height } : limitsOf(options);
    this.#events = new Events((error) => host.log.error(`event of window ${id} (${options.kind}):`, error));
    this.opened = new Promise((resolve, reject) => (this.#open = { resolve, reject }));
    this.page = new Line(this, {
      table: host.table,
      log: host.log,
      title: options.title,
      handOver: options.handOver,
      notice: (notice) => this.#notice(notice),
      framed: options.frame !== false || host.keepsFrames,
      isResizable: () => this.#isResizable,
      placed: (bounds) => this.place(dragged(bounds, this.#heldLimits)),
      connected: () => {
        if (this.#isReady) return;
        this.#isReady = true;
        this.#events.emit('ready');
      },
    });
  }

  /** The numbers in it tell the windows apart when the browser opens them, and make each load a new one. */
  get address(): string {
    const address = new URL(this.#path, this.host.origin);
    address.searchParams.set('window', String(this.id));
    if (this.#loads > 0) address.searchParams.set('load', String(this.#loads));
    address.hash = this.#route ?? '';
    return address.href;
  }

  get targetId(): string {
    return this.#targetId;
  }

  get sessionId(): string | undefined {
    return this.#session?.id;
  }

  /** Is this the window that the browser has opened? Of those that pages open it doesn't know the address yet. */
  matches({ url, openerFrameId }: Protocol.Target.TargetInfo): boolean {
    if (this.#targetId) return false;
    return url ? url === this.address : this.#openerId !== undefined && this.#openerId === openerFrameId;
  }

  /**
   * Takes over the window that the browser has opened. The page stands still
   * until the last command here has come, so nothing may wait before it.
   */
  attach(targetId: string, session: Session): Promise<unknown> {
    this.#targetId = targetId;
    this.#session = session;
    this.#listen(session);
    session.post('Page.enable');
    session.post('Runtime.enable');
    session.post('Page.addScriptToEvaluateOnNewDocument', { source: this.#prelude(), runImmediately: true });
    const prepared = session.send('Runtime.runIfWaitingForDebugger');
    // A page has opened it in the right place already.
    if (!this.#openerId) this.#placeFirst(session).catch(() => {});
    if (this.options.show === false) this.#setState('minimized');
    this.#open.resolve();
    return prepared;
  }

  /** The browser doesn't open it. */
  fail(error: Error): void {
    this.#open.reject(error);
    this.detached();
  }

  detached(): void {
    if (this.#isDestroyed) return;
    this.#isDestroyed = true;
    clearTimeout(this.#nextLook);
    this.page.end();
    this.host.closed(this);
    this.#events.emit('closed');
  }

  crashed(reason: string): void {
    this.#isCrashed = true;
    this.page.end();
    this.#session?.abandon('the page has crashed');
    this.#events.emit('crashed', { reason });
  }

  get canOpenWindows(): boolean {
    return this.#isReady && !this.#isCrashed && !this.#isDestroyed;
  }

  /** Lets this page open another window: without tabs and address bar, and in a process of its own. */
  async openPopup(window: BrowserWindow, options: WindowOptions): Promise<void> {
    window.#openerId = this.#targetId;
    this.#asked.add(window.address);
    window.#bounds = placeOn(await this.findScreen(), options);
    await this.#session?.call(OPEN_POPUP, window.address, window.#bounds);
  }

  /** Lets the page read a picture file, in whatever format, and scale it; nothing if it can't. */
  async readPicture(picture: Buffer, size: number): Promise<Pixmap | undefined> {
    const answer = await this.#session?.call(READ_PICTURE, picture.toString('base64'), size);
    const pixels = Buffer.from(typeof answer === 'string' ? answer : '', 'latin1');
    for (let at = 0; at < pixels.length; at += 4) {
      pixels.writeUInt32BE(((pixels[at + 3]! << 24) | (pixels.readUInt32BE(at) >>> 8)) >>> 0, at);
    }
    return pixels.length > 0 ? [size, size, pixels] : undefined;
  }

  on<E extends keyof WindowEvents>(event: E, listener: (...args: WindowEvents[E]) => void): Dispose {
    return this.#events.on(event, listener);
  }

  once<E extends keyof WindowEvents>(event: E, listener: (...args: WindowEvents[E]) => void): Dispose {
    return this.#events.once(event, listener);
  }

  async load(path = this.#path, route = path === this.#path ? this.#route : undefined): Promise<void> {
    const session = this.#openSession();
    this.#path = path;
    this.#route = route;
    this.#loads++;
    const endings: Dispose[] = [];
    const loaded = new Promise<void>((resolve, reject) => {
      endings.push(
        this.on('loaded', resolve),
        this.on('loadFailed', ({ text }) => reject(new Error(text))),
        this.on('crashed', () => reject(new Error('The page has crashed.'))),
        this.on('closed', () => reject(new Error('The window is closed.'))),
      );
    });
    // Whoever waits hears of it below, if nothing else has failed before.
    loaded.catch(() => {});
    try {
      const { errorText } = await session.send('Page.navigate', { url: this.address });
      if (errorText) throw new Error(errorText);
      await loaded;
    } finally {
      for (const end of endings) end();
    }
  }

  show(): void {
    this.#appear();
    this.focus();
  }

  showInactive(): void {
    // The browser takes the keyboard for every window that comes back.
    void this.#wish('focus', false, async (desktop) => {
      const active = await desktop.findActive();
      if (active) this.once('restore', () => desktop.activate(active));
    }).then(() => this.#appear());
  }

  #appear(): void {
    if (!this.#isHidden && this.#state !== 'minimized') return;
    this.#unhide();
    this.#setState(this.#stateBefore);
  }

  #unhide(): void {
    if (!this.#isHidden) return;
    this.#isHidden = false;
    void this.#setDesktopState('skipTaskbar', this.options.skipTaskbar ?? false);
    this.#events.emit('show');
  }

  hide(): void {
    if (this.#isHidden || this.#isDestroyed) return;
    this.#isHidden = true;
    // Some desktops minimise nothing that isn't in the taskbar.
    const leaveTaskbar = () => this.#isHidden && void this.#setDesktopState('skipTaskbar', true);
    if (this.isMinimised) leaveTaskbar();
    else this.once('minimise', leaveTaskbar);
    this.#setState('minimized');
    this.#events.emit('hide');
  }

  focus(): void {
    if (this.#state === 'minimized') this.#setState(this.#stateBefore);
    this.#session?.post('Page.bringToFront');
  }

  close(): void {
    let isKept = false;
    this.#events.emit('close', { preventDefault: () => (isKept = true) });
    if (!isKept) this.destroy();
  }

  destroy(): void {
    if (!this.#isDestroyed) this.host.browser.post('Target.closeTarget', { targetId: this.#targetId });
  }

  minimise(): void {
    this.#setState('minimized');
  }

  maximise(): void {
    this.#setState('maximized');
  }

  restore(): void {
    this.#setState(this.#state === 'minimized' ? this.#stateBefore : 'normal');
  }

  get isVisible(): boolean {
    return !this.#isHidden && !this.#isDestroyed;
  }

  get isMinimised(): boolean {
    return this.#state === 'minimized';
  }

  async checkMinimised(): Promise<boolean> {
    await this.#refresh().catch(() => {});
    return this.isMinimised;
  }

  get isMaximised(): boolean {
    return this.#state === 'maximized';
  }

  get isFocused(): boolean {
    return this.#isFocused;
  }

  get isDestroyed(): boolean {
    return this.#isDestroyed;
  }

  getBounds(): Bounds {
    return { ...this.#bounds };
  }

  async findScreen(): Promise<Bounds> {
    return (await this.#readScreen(this.#openSession())).area;
  }

  setBounds(wanted: Partial<Bounds>): void {
    const sound = soundBounds(wanted);
    const bounds = this.#screen ? fitted(sound, this.#screen.area) : sound;
    this.#bounds = { ...this.#bounds, ...bounds };
    if (this.#state !== 'normal') this.#place({ windowState: 'normal' });
    this.#placeAt(bounds);
  }

  place(bounds: Partial<Bounds>): void {
    const { desktop } = this.host;
    if (!desktop || this.#state !== 'normal') return this.setBounds(bounds);
    // The browser rounds to the page's pixels: where these are larger than the screen's, a window that is moved would grow.
    void this.#wish('place', bounds, (screen, id) => screen.place(id, bounds, this.#screen?.scale ?? 1));
    this.#lookAgain();
  }

  limitSize(wanted: SizeLimits): void {
    this.#limits = limitsOf(soundBounds(wanted));
    void this.fit();
  }

  setAlwaysOnTop(on: boolean): void {
    void this.#setDesktopState('alwaysOnTop', on);
  }

  setFullScreen(on: boolean): void {
    // The browser's own full screen shows a notice over the page.
    if (this.host.desktop) void this.#setDesktopState('fullScreen', on);
    else this.#setState(on ? 'fullscreen' : 'normal');
  }

  flash(on: boolean): void {
    // GNOME shows a notice of its own for that, in place of the one that tells what has come.
    if (process.env.XDG_CURRENT_DESKTOP?.includes('GNOME')) return;
    void this.#setDesktopState('attention', on);
  }

  async openFrame(options: FrameOptions): Promise<Frame> {
    await this.host.proxy.ready();
    this.#frames ??= new Frames(this.#openSession(), this.host.log);
    return this.#frames.open(options);
  }

  async findPicked(name: string): Promise<string[]> {
    const session = this.#openSession();
    const paths: string[] = [];
    let objectId = await session.find(TAKE_FILE, name);
    while (objectId) {
      const [{ path }, next] = await Promise.all([session.send('DOM.getFileInfo', { objectId }), session.find(TAKE_FILE, name)]);
      paths.push(path);
      session.post('Runtime.releaseObject', { objectId });
      objectId = next;
    }
    return paths;
  }

  askForPlace(fileName: string, address?: string): Promise<string | undefined> {
    return this.host.downloads.ask(this.#openSession(), fileName, address);
  }

  #openSession(): Session {
    if (!this.#session || this.#isDestroyed) throw new Error('The window is closed.');
    return this.#session;
  }

  /** Runs in the page before its own scripts, after every load. */
  #prelude(): string {
    const origin = JSON.stringify(this.host.origin);
    return `if (self === top && location.origin === ${origin} && new URLSearchParams(location.search).get('window') === '${this.id}') {
      Object.defineProperty(self, ${JSON.stringify(SECRET_PROPERTY)}, { value: ${JSON.stringify(this.page.secret)}, configurable: true });
      addEventListener('beforeunload', (event) => event.preventDefault());
      ${this.options.keepsDisplayAwake ? KEEP_AWAKE : ''}
    }`;
  }

  #listen(session: Session): void {
    const isOurs = (frameId: string) => frameId === this.#targetId;
    session.on('Page.frameRequestedNavigation', ({ frameId, url, disposition }) => {
      if (disposition !== 'currentTab') this.#events.emit('newWindowRefused', { address: url });
      else if (isOurs(frameId)) this.#leavingFor = url;
    });
    // The window itself is refused when the browser tells that it's there.
    session.on('Page.windowOpen', ({ url }) => {
      if (!this.#asked.delete(url)) this.#events.emit('newWindowRefused', { address: url });
    });
    session.on('Page.frameStartedNavigating', ({ frameId, url }) => {
      if (isOurs(frameId)) this.#leavingFor = url;
    });
    session.on('Page.navigatedWithinDocument', ({ frameId }) => {
      if (isOurs(frameId)) this.#leavingFor = undefined;
    });
    session.on('Page.frameNavigated', ({ frame }) => {
      if (!isOurs(frame.id)) return;
      this.#leavingFor = undefined;
      this.#isCrashed = false;
      if (!this.#isArranged) this.#arrange();
      if (frame.unreachableUrl) {
        this.#events.emit('loadFailed', { code: -2, text: `${frame.unreachableUrl} can't be reached` });
      } else if (new URL(frame.url).origin !== this.host.origin) {
        this.#refuseNavigation(frame.url);
        session.post('Page.navigate', { url: this.address });
      }
    });
    session.on('Page.domContentEventFired', () => void this.#prepare(session).catch(() => {}));
    session.on('Page.loadEventFired', () => this.#events.emit('loaded'));
    session.on('Page.javascriptDialogOpening', (dialog) => this.#answer(session, dialog));
    session.on('Runtime.consoleAPICalled', (call) => this.#events.emit('console', consoleMessage(call)));
    session.on('Runtime.exceptionThrown', ({ exceptionDetails: { text, exception } }) => {
      this.#events.emit('console', { level: 3, text: exception?.description ?? text });
    });
  }

  async #prepare(session: Session): Promise<void> {
    // Without a person's action the browser closes and leaves pages unasked. Earlier in a load it doesn't last.
    const { bars, area } = await this.#readScreen(session, true);
    // Without a screen, the browser gives the first window bars of its own, which take from the page's size.
    if (this.host.desktop || this.#loads > 0 || bars <= 0) return;
    const { y, height } = placeOn(area, { ...this.options, height: this.options.height + bars });
    this.#placeAt({ y, height });
  }

  /** Answers at once: a late answer lets the browser show its own dialog. */
  #answer(session: Session, { type, message }: Protocol.Page.JavascriptDialogOpeningEvent): void {
    const goal = this.#leavingFor;
    this.#leavingFor = undefined;
    const isReload = goal !== undefined && withoutRoute(goal) === withoutRoute(this.address);
    session.post('Page.handleJavaScriptDialog', { accept: type === 'beforeunload' && isReload });
    if (type !== 'beforeunload') {
      this.host.log.warn(`window ${this.id} (${this.kind}) wanted to show a browser dialog:`, message);
    } else if (goal === undefined) {
      this.close();
    } else if (!isReload) {
      this.#refuseNavigation(goal);
    }
  }

  #refuseNavigation(address: string): void {
    this.host.log.warn(`window ${this.id} (${this.kind}) wanted to leave its page`);
    this.#events.emit('navigationRefused', { address });
  }

  /** What the options ask of the desktop, which finds the window once it shows a page. */
  #arrange(): void {
    this.#isArranged = true;
    const { show, frame, focusable, alwaysOnTop, skipTaskbar, parent } = this.options;
    if (frame === false) void this.#wish('frame', false, (desktop, id) => desktop.removeFrame(id));
    if (focusable === false) void this.#wish('focusable', false, (desktop, id) => desktop.refuseKeyboard(id));
    void this.fit();
    if (alwaysOnTop) void this.#setDesktopState('alwaysOnTop', true);
    if (parent instanceof BrowserWindow) {
      void this.#wish('parent', parent.id, async (desktop, id) => {
        const parentId = await parent.#findOnDesktop(desktop);
        if (parentId !== undefined) desktop.setParent(id, parentId);
      });
    }
    if (show === false) return this.hide();
    if (skipTaskbar) void this.#setDesktopState('skipTaskbar', true);
    if (this.#openerId) return;
    // The browser opens the first window almost as high as the screen, and some desktops then hold it at their full height.
    void this.#wish('maximised', false, async (desktop, id) => {
      if (!(await desktop.isFullHeight(id))) return;
      await desktop.setState(id, 'maximised', false);
      await this.#placeFirst(this.#openSession());
    });
  }

  #setDesktopState(state: DesktopState, on: boolean): Promise<void> {
    return this.#wish(state, on, (desktop, id) => desktop.setState(id, state, on));
  }

  /** Lets the desktop do what the browser can't; where it can't either, the wish stands in `recorded`. */
  async #wish(
    name: string,
    value: unknown,
    fulfil: (desktop: DesktopWindows, id: number) => void | Promise<void>,
  ): Promise<void> {
    try {
      const desktop = this.host.desktop && (await this.host.desktop());
      const id = desktop && (await this.#findOnDesktop(desktop));
      if (desktop && id !== undefined) return await fulfil(desktop, id);
    } catch (error) {
      this.host.log.warn(`window ${this.id} (${this.kind}), ${name}:`, error);
    }
    this.recorded.push([name, value]);
  }

  /** The desktop knows windows by their titles only, so this one has a title of its own for a moment. */
  #findOnDesktop(desktop: DesktopWindows): Promise<number | undefined> {
    this.desktopId ??= (async () => {
      const mark = randomUUID();
      const before = await this.#session?.call(CHANGE_TITLE, mark);
      const id = await desktop.find(mark);
      this.#session?.call(RESTORE_TITLE, mark, before || this.options.title || '').catch(() => {});
      if (id === undefined) this.desktopId = undefined;
      return id;
    })();
    return this.desktopId;
  }

  #setState(windowState: WindowState): void {
    if (windowState === 'minimized' && this.#state !== 'minimized') this.#stateBefore = this.#state;
    if (windowState === 'fullscreen' && this.#state !== 'normal') this.#place({ windowState: 'normal' });
    if (windowState === 'maximized') void this.#maximise();
    else this.#place({ windowState });
  }

  async #maximise(): Promise<void> {
    const maximise = () => this.#place({ windowState: 'maximized' });
    // What was asked of the desktop just before may have come to pass or not, so the browser has to tell.
    if (!(await this.checkMinimised())) return maximise();
    // The desktop takes a moment to restore it, and the browser refuses to maximise it before.
    this.once('restore', maximise);
    this.#place({ windowState: 'normal' });
  }

  get #heldLimits(): SizeLimits {
    return this.#screen ? fitted(this.#limits, this.#screen.area) : this.#limits;
  }

  get #isResizable(): boolean {
    const { minWidth, minHeight, maxWidth, maxHeight } = this.#limits;
    return minWidth === undefined || minWidth !== maxWidth || minHeight !== maxHeight;
  }

  async #readScreen(session: Session, userGesture = false): Promise<OnScreen> {
    const options = { expression: READ_SCREEN, returnByValue: true, userGesture };
    return (await session.send('Runtime.evaluate', options)).result.value as OnScreen;
  }

  /** Keeps the window and its limits within the screen that it is on now. */
  async fit(): Promise<void> {
    if (!this.#session || this.#isDestroyed) return;
    try {
      const { area, scale, ...place } = (this.#screen = await this.#readScreen(this.#session));
      const screen = Object.values(area).join();
      await this.#wish('sizes', this.#limits, async (desktop, id) => {
        const [across, down] = this.options.frame === false ? [0, 0] : await desktop.frameOf(id);
        area.width -= across / scale;
        area.height -= down / scale;
        desktop.limitSize(id, this.#heldLimits, scale);
      });
      const { width, height } = place;
      const isTooLarge = width > area.width || height > area.height;
      // Some desktops leave a strip of it in sight when the screen that it was on has gone. What isn't in the taskbar may hide.
      const isLost = !this.options.skipTaskbar && screen !== this.#seenOn && !isInSight(area, place);
      if (this.#state !== 'normal') return;
      this.#seenOn = screen;
      if (isTooLarge || isLost) this.place(placeOn(area, { width, height }));
    } catch {
      // It has closed meanwhile.
    }
  }

  /** The browser would leave it in a corner of the screen. */
  async #placeFirst(session: Session): Promise<void> {
    const { screenInfos } = await session.send('Emulation.getScreenInfos');
    const { availLeft: x, availTop: y, availWidth, availHeight } = screenInfos.find(({ isPrimary }) => isPrimary) ?? screenInfos[0]!;
    this.#bounds = placeOn({ x, y, width: availWidth, height: availHeight }, this.options);
    this.#placeAt(this.#bounds);
  }

  #placeAt({ x: left, y: top, width, height }: Partial<Bounds>): void {
    this.#place({ left, top, width, height });
  }

  #place(bounds: Protocol.Browser.Bounds): void {
    void this.#frameId()
      .then((windowId) => this.host.browser.send('Browser.setWindowBounds', { windowId, bounds }))
      .then(() => this.#refresh())
      // The desktop takes its time, and the page may have told of it before the browser knew.
      .then(() => bounds.windowState && this.#lookAgain())
      .catch((error: unknown) => {
        if (!this.#isDestroyed) this.host.log.warn(`window ${this.id} (${this.kind}):`, error);
      });
  }

  /** The browser's own number of the window. */
  #frameId(): Promise<number> {
    this.#frame ??= this.host.browser
      .send('Browser.getWindowForTarget', { targetId: this.#targetId })
      .then(({ windowId }) => windowId);
    return this.#frame;
  }

  #notice(notice: Notice): void {
    if (notice === 'change') {
      this.#refresh().catch(() => {});
    } else if (notice === 'screen') {
      this.host.screenChanged();
    } else if (notice === 'barDoubleClick') {
      if (this.#state === 'maximized') this.restore();
      else if (this.#isResizable) this.maximise();
    } else if (this.#isFocused !== (notice === 'focus')) {
      this.#isFocused = notice === 'focus';
      this.#events.emit(notice);
    }
  }

  #lookAgain(): void {
    clearTimeout(this.#nextLook);
    this.#nextLook = setTimeout(() => this.#notice('change'), 200);
  }

  /** Finds out what the person or the desktop has done to the window. */
  async #refresh(): Promise<void> {
    const { bounds } = await this.host.browser.send('Browser.getWindowForTarget', { targetId: this.#targetId });
    if (this.#isDestroyed) return;
    const { left = 0, top = 0, width = 0, height = 0, windowState = 'normal' } = bounds;
    const before = this.#state;
    this.#state = windowState;
    const { x, y } = this.#bounds;
    if (windowState !== 'minimized') this.#bounds = { x: left, y: top, width, height };
    // The desktop moves a window that comes back through places that it doesn't stay at.
    if (windowState !== before || x !== left || y !== top) this.#lookAgain();
    if (windowState === before) return;
    if (before === 'minimized') {
      void this.fit();
      // Some desktops let the person bring back a hidden one by Alt+Tab.
      this.#unhide();
      this.#events.emit('restore');
    }
    if (before === 'maximized' && windowState !== 'minimized') this.#events.emit('unmaximise');
    if (windowState === 'minimized') this.#events.emit('minimise');
    if (windowState === 'maximized' && before !== 'minimized') this.#events.emit('maximise');
  }
}
