import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Channel, Dispose } from '../common/channel';

export type { Dispose };

export interface Bounds {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Limits that are left out don't hold. */
export interface SizeLimits {
  minWidth?: number;
  minHeight?: number;
  maxWidth?: number;
  maxHeight?: number;
}

export interface WindowOptions extends SizeLimits {
  /** Decides which channels the page may use (`Channel.from`). */
  kind: string;
  /** Page file below the served root, without a leading slash: "index.html". */
  path: string;
  /** Fragment of the address, which the page's router reads: "/conference/conferenceRoom". */
  route?: string;
  title?: string;
  /** Content size. */
  width: number;
  height: number;
  x?: number;
  y?: number;
  /** False removes the system's frame where the system allows it. */
  frame?: boolean;
  resizable?: boolean;
  alwaysOnTop?: boolean;
  skipTaskbar?: boolean;
  /** False leaves the keyboard with the program that has it. */
  focusable?: boolean;
  /** False keeps the window hidden until `show`. */
  show?: boolean;
  parent?: AppWindow;
  /** The display stays awake while the window can be seen. */
  keepsDisplayAwake?: boolean;
  /** Values that the page gets when it connects, asked anew at each load. */
  handOver?: () => Record<string, unknown> | Promise<Record<string, unknown>>;
}

export interface LoadFailure {
  code: number;
  text: string;
}

export interface ConsoleMessage {
  /** Debug, info, warning, error. */
  level: 0 | 1 | 2 | 3;
  text: string;
}

export interface WindowEvents {
  /** The page has connected for the first time and can be shown. */
  ready: [];
  /** Every time the page's document has loaded. */
  loaded: [];
  loadFailed: [LoadFailure];
  /** The person or the system asks to close the window; `preventDefault` keeps it. */
  close: [{ preventDefault(): void }];
  closed: [];
  focus: [];
  blur: [];
  maximise: [];
  unmaximise: [];
  minimise: [];
  restore: [];
  show: [];
  hide: [];
  /** The page's process has gone; calls into it fail until it is loaded again. */
  crashed: [{ reason: string }];
  console: [ConsoleMessage];
  /** The page wanted to leave its address; it was refused. */
  navigationRefused: [{ address: string }];
  /** The page wanted to open a window; it was refused. */
  newWindowRefused: [{ address: string }];
}

/** The page of a window, as a partner for messages. */
export interface Page {
  readonly id: number;
  readonly kind: string;
  readonly window: AppWindow;
  /** Sends one message. To a page that has gone it does nothing. */
  send<Args extends readonly unknown[]>(channel: Channel<Args, unknown>, ...args: Args): void;
}

export type Wish = readonly [name: string, value: unknown];

export interface AppWindow {
  readonly id: number;
  /** Changes before a page of another kind is loaded. */
  kind: string;
  readonly page: Page;
  on<E extends keyof WindowEvents>(event: E, listener: (...args: WindowEvents[E]) => void): Dispose;
  once<E extends keyof WindowEvents>(event: E, listener: (...args: WindowEvents[E]) => void): Dispose;
  /** Loads the page again, or another of the application's pages (`path`, `route`). */
  load(path?: string, route?: string): Promise<void>;
  show(): void;
  /** Shows without taking the focus. */
  showInactive(): void;
  hide(): void;
  focus(): void;
  /** As if the person closed it: raises `close`, which may keep it. */
  close(): void;
  /** Closes without asking. */
  destroy(): void;
  minimise(): void;
  maximise(): void;
  /** Back from minimised or maximised. */
  restore(): void;
  readonly isVisible: boolean;
  readonly isMinimised: boolean;
  /** The same, asked anew: the person may have done it this moment. */
  checkMinimised(): Promise<boolean>;
  readonly isMaximised: boolean;
  readonly isFocused: boolean;
  readonly isDestroyed: boolean;
  /** Wishes that this system has no means for, in the order they came. */
  readonly recorded: readonly Wish[];
  getBounds(): Bounds;
  /** The part for windows of the screen that this one is on. */
  findScreen(): Promise<Bounds>;
  setBounds(bounds: Partial<Bounds>): void;
  /** The same, but to the pixel and to any place and size where the desktop can do that. */
  place(bounds: Partial<Bounds>): void;
  /** Takes the place of the limits before. */
  limitSize(limits: SizeLimits): void;
  setAlwaysOnTop(on: boolean): void;
  setFullScreen(on: boolean): void;
  /** Draws the person's attention in the taskbar. */
  flash(on: boolean): void;
  /**
   * The paths of the files that the page shows under this name (`showFiles`), once. Only the person can put a path into
   * one: that of a file which a script has made is empty.
   */
  findPicked(name: string): Promise<string[]>;
  /**
   * Asks the person where to save a file. An empty one lies at that place then, or what the page has at the address; nothing
   * when they cancel. Without a screen it is their Downloads folder.
   */
  askForPlace(fileName: string, address?: string): Promise<string | undefined>;
  /** Lays a page of another host over the window's own. It goes when that page is loaded again. */
  openFrame(options: FrameOptions): Promise<Frame>;
}

/** The one object through which the pages of a frame reach the application. */
export interface FrameBridge {
  /** Its name in the page. */
  name: string;
  /** Functions that answer at once, each with a copy of its value. */
  answers: Readonly<Record<string, unknown>>;
  /** Functions whose arguments reach the application as a `call`. */
  calls: readonly string[];
  /** Functions that give a promise of what the application answers. */
  asks?: Readonly<Record<string, () => unknown>>;
  /** Pages of any other origin don't get the object, and their calls are refused. */
  origins: readonly string[];
  /** Pages of any other origin get the object too. They may call, but learn nothing: answers are empty, asks give `false`. */
  isOpen?: boolean;
}

export interface FrameOptions {
  /** `http` or `https`. */
  address: string;
  /** Names the frame for people who can't see it. */
  title: string;
  /** Pixels of the window's page that stay free above the frame. */
  top?: number;
  /** Id of an element of the window's page that the frame fills, in place of the page. */
  inside?: string;
  /** What the frame's pages name themselves to servers, from the first page's own requests on. */
  userAgent?: string;
  bridge?: FrameBridge;
}

export interface FrameEvents {
  /** A load begins. */
  started: [];
  /** Each time a document and all that belongs to it has loaded. */
  loaded: [];
  /** No load is under way any more. */
  stopped: [];
  /** The page has gone to another address without being loaded anew. */
  moved: [];
  loadFailed: [LoadFailure];
  /** A page called one of the bridge's functions. */
  call: [name: string, ...args: unknown[]];
  console: [ConsoleMessage];
  /** The person clicked something that opens a window, which was refused. What a page opens unasked isn't told. */
  newWindow: [{ address: string }];
}

/** A page of another host over a window's own page, with no power but its bridge. */
export interface Frame {
  /** Of the page that is shown now. */
  readonly address: string;
  on<E extends keyof FrameEvents>(event: E, listener: (...args: FrameEvents[E]) => void): Dispose;
  /** Frames are hidden at first. */
  show(): void;
  /** Shows another address, seen from the page that is shown now. */
  load(address: string): void;
  goBack(): void;
  /** Of the document that is shown now. */
  readTitle(): Promise<string>;
  /** For the document that is shown now. */
  insertStyle(css: string): Promise<void>;
  /** Ends the frame; nothing is heard of it afterwards. */
  remove(): void;
}

/** The page that sent a message. Known from its connection, never read from the content. */
export type Sender = Page;

export interface HandlerOptions {
  /** The kinds of page that this handler serves, where it isn't all that the channel names. */
  from?: readonly string[];
}

/** Messages from pages. Whatever no handler covers is refused and logged. */
export interface Messages {
  /** One-way messages; several handlers may listen to one channel. */
  on<Args extends readonly unknown[]>(
    channel: Channel<Args, unknown>,
    handler: (sender: Sender, ...args: Args) => void,
    options?: HandlerOptions,
  ): Dispose;
  /** Requests, awaited (`ask`) or blocking (`askNow`) in the page; one handler a channel. */
  answer<Args extends readonly unknown[], Reply>(
    channel: Channel<Args, Reply>,
    handler: (sender: Sender, ...args: Args) => Reply | Promise<Reply>,
    options?: HandlerOptions,
  ): Dispose;
}

export interface Cookie {
  name: string;
  value: string;
  domain?: string;
  path?: string;
  secure?: boolean;
  httpOnly?: boolean;
  /** Seconds since 1970; a session cookie without it. */
  expires?: number;
}

/** The browser's cookie jar, without the runtime's own cookie. */
export interface Cookies {
  /** All cookies that apply to the address. */
  get(address: string): Promise<Cookie[]>;
  set(address: string, cookie: Cookie): Promise<void>;
  remove(address: string, name: string): Promise<void>;
  /** Removes every cookie and all storage of pages at the address's origin. */
  clearOrigin(address: string): Promise<void>;
}

/** Answers requests below a mounted path; `path` is what follows it, decoded. */
export type RequestHandler = (request: IncomingMessage, response: ServerResponse, path: string) => void | Promise<void>;

/** Serves pages and files to the runtime's windows. */
export interface PageServer {
  /** Host name of the application's own pages. Nothing but our browser is answered there. */
  readonly host: string;
  /**
   * Serves a folder's files, or what a handler answers, below a path ("/emoji/").
   * Any other host below "localhost" ("frames.localhost") is a foreign one: for
   * embedded pages, without messages, and open to every program of this machine.
   * Only the application's pages may frame it, and it reaches nothing on this machine but itself.
   */
  mount(host: string, prefix: string, source: string | RequestHandler): Dispose;
  /** Scheme, host and port: "http://frames.localhost:20123". */
  originOf(host: string): string;
}

export interface TrayItem {
  label: string;
  click(): void;
}

export interface TrayOptions {
  title: string;
  /** The usual picture, as its file's bytes: PNG, JPEG or another that the browser reads. */
  icon: Buffer;
  menu?: readonly TrayItem[];
}

export interface TrayEvents {
  /** On the icon or on its balloon. */
  click: [];
}

export interface Balloon {
  title: string;
  text: string;
  picture: Buffer;
}

/** The application's place in the system tray. Where there is none, it keeps what it would show. */
export interface Tray {
  /** Whether the person can see it now; trays come and go with the desktop's panel. */
  readonly isShown: boolean;
  /** The picture in place of the icon: `null` is an empty place, one that can't be read the icon itself. */
  picture: Buffer | null;
  menu: readonly TrayItem[];
  on<E extends keyof TrayEvents>(event: E, listener: (...args: TrayEvents[E]) => void): Dispose;
  /** Tells something in a balloon, which takes the place of the one before. */
  showBalloon(balloon: Balloon): void;
  hideBalloon(): void;
  destroy(): void;
}

/** What can be shown to others: one of this computer's screens, or a window of any program. In the pages' pixels. */
export interface Surface extends Bounds {
  /** The browser names it so once it's captured; 0 where the system doesn't say. */
  id: number;
  name: string;
  /** How many of the screen's pixels make one of the pages'. */
  scale: number;
  /** Of the application's own windows. */
  windowId?: number;
}

/** A line on the screen. */
export interface Stroke {
  /** 0xRRGGBB */
  colour: number;
  width: number;
  /** In pages' pixels, from the corner of its overlay. */
  points: readonly (readonly [x: number, y: number])[];
}

/** Lines over everything on the screen. The pointer works as if they weren't there. */
export interface Overlay {
  /** In place of all before. Ends once the desktop shows it, which may take long for lines without end. */
  draw(strokes: readonly Stroke[]): Promise<void>;
  close(): void;
}

export type PointerListener = (action: 'press' | 'move' | 'release', x: number, y: number) => void;

/** This computer's screens. Where they aren't X11's, little is known of them, and the browser asks the person itself. */
export interface Screens {
  listDisplays(): Promise<Surface[]>;
  /** Those that can be seen, the front one first. */
  listWindows(): Promise<Surface[]>;
  /** A small picture of how it looks now, as a file that browsers show. */
  takePicture(surface: Surface): Promise<Buffer | undefined>;
  /** Until it is disposed, a page that asks the browser for a window gets this one without a question. Nothing: it has gone. */
  offerWindow(id: number): Promise<Dispose | undefined>;
  /** The browser says on the screen that it is captured. Where something else says so, that can go. */
  hideNotice(): Promise<void>;
  /** Nothing where the system has no means for it. */
  openOverlay(area: Bounds): Promise<Overlay | undefined>;
  /**
   * Until it is disposed, what the person does with the pointer in this area reaches nobody else, but for the places
   * `besides`. Across and down from the area's corner. Nothing where the system has no means for it.
   */
  takePointer(area: Bounds, besides: readonly Bounds[], listener: PointerListener): Promise<Dispose | undefined>;
}

export interface Proxy {
  /** "http" or "https", host and port. */
  address: string;
  username: string;
  password: string;
}

export interface RuntimeLog {
  info(...values: unknown[]): void;
  warn(...values: unknown[]): void;
  error(...values: unknown[]): void;
}

export interface RuntimeOptions {
  /** Folder that holds everything of this person: browser profile, port, settings, logs. */
  userData: string;
  /** Folder whose files the pages are made of. */
  pages: string;
  headless?: boolean;
  /** Opens the browser's own debugging port on the loopback address; 0 lets it take any free one. */
  debuggingPort?: number;
  /** Further switches for the browser, without leading dashes: ["host-rules", "MAP …"]. */
  switches?: readonly (readonly [string, string?])[];
  /** Addresses besides `https` that pages may show pictures and media from: ["http://127.0.0.1:8080"]. */
  sources?: readonly string[];
  log: RuntimeLog;
}

/** The desktop runtime: windows, messages and the system's means. Nothing above it knows that a browser is there. */
export interface Runtime {
  readonly userData: string;
  /** Folder whose files the pages are made of. */
  readonly pages: string;
  /** Folder in which crashed pages leave their dumps (`.dmp`). */
  readonly crashDumps: string;
  readonly messages: Messages;
  readonly cookies: Cookies;
  readonly server: PageServer;
  readonly screens: Screens;
  readonly windows: readonly AppWindow[];
  openWindow(options: WindowOptions): Promise<AppWindow>;
  /** Leads the pages' own connections over a proxy; without one they go as the system says. Embedded pages wait for it. */
  useProxy(proxy: Promise<Proxy | undefined>): Promise<void>;
  /** Opens an address with the system's browser; `http` and `https` only. */
  openExternally(address: string): Promise<void>;
  /** Opens a file with the program that the system has for it; without one it is shown in its folder. */
  openFile(path: string): Promise<void>;
  /** Shows a file in the system's file manager. */
  showInFolder(path: string): Promise<void>;
  /** One a run. */
  openTray(options: TrayOptions): Tray;
  /** Whether the system starts the application when the person logs on; `command` is the program and its arguments. */
  openAtLogin(on: boolean, command: readonly string[]): Promise<void>;
  /** Whether it does so now: the person may have moved the program since, or changed it in the desktop's own settings. */
  opensAtLogin(program: string): Promise<boolean>;
  /** Tells when the person's screen is locked (true) and unlocked; never where the system doesn't say so. */
  onScreenLock(listener: (isLocked: boolean) => void): Dispose;
  /** Pages find the sound devices again after a restart of the system's sound server; what they have open ends. */
  renewSound(): Promise<void>;
  on(event: 'allWindowsClosed' | 'quit', listener: () => void): Dispose;
  /** Closes every window without asking and ends the browser. */
  quit(): Promise<void>;
}
