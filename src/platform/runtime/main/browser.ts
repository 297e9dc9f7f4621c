import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, readlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Duplex } from 'node:stream';
import { setTimeout as delay } from 'node:timers/promises';
import { DevTools } from './devtools';
import { browserAdvice, findBrowser } from './findBrowser';
import { markUnused, markUsed } from './leftovers';
import { hasX11 } from './x11Session';

/** Folder of the user data that holds what crashes leave. */
export const CRASHES = 'crashes';

/** The browser's only extension, as it has to be there at the start. `BrowserProxy` makes more of it. */
export const EXTENSION = { manifest_version: 3, name: 'Orvane', version: '1' };
/** Its folder in the user data. */
export const EXTENSION_FOLDER = 'extension';

/**
 * Pages may capture what has this name without a question. So the browser calls the screen, if there is only one; a window
 * bears it for the moment in which it's asked for.
 */
export const TAKEN = 'Entire screen';

/** Written before the first start: no question, bubble or bar of the browser's own. */
const PREFERENCES = {
  credentials_enable_service: false,
  translate: { enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  search: { suggest_enabled: false },
  safebrowsing: { enabled: false },
  signin: { allowed: false },
  browser: { custom_chrome_frame: false },
  download_bubble: { partial_view_enabled: false },
  // Only for those that `Downloads` lets the browser ask about.
  download: { prompt_for_download: true },
  profile: {
    password_manager_enabled: false,
    // Embedded pages of other hosts keep their log-in.
    cookie_controls_mode: 0,
    default_content_setting_values: { notifications: 2 },
  },
};

const FLAGS: readonly (readonly [string, string?])[] = [
  // Also removes the warning bars that some of the others bring.
  ['test-type'],
  // Desktops without a file about the application call it so.
  ['class', 'Orvane'],
  ['no-first-run'],
  ['no-default-browser-check'],
  ['disable-default-apps'],
  ['disable-component-extensions-with-background-pages'],
  ['disable-search-engine-choice-screen'],
  ['disable-infobars'],
  ['hide-crash-restore-bubble'],
  ['disable-prompt-on-repost'],
  ['password-store', 'basic'],
  ['use-mock-keychain'],
  // Shared memory is small in containers.
  ['disable-dev-shm-usage'],
  // Timers stay exact in covered and minimised windows.
  ['disable-background-timer-throttling'],
  ['disable-backgrounding-occluded-windows'],
  ['disable-renderer-backgrounding'],
  // Whoever speaks is heard in a window that nobody has clicked yet.
  ['autoplay-policy', 'no-user-gesture-required'],
  // Only the application's own pages may ask for it.
  ['auto-select-desktop-capture-source', TAKEN],
  // Megabytes for what is new in a page's memory. With less it tidies up twice before it first shows.
  ['js-flags', '--min-semi-space-size=8'],
  // The browser calls nobody by itself.
  ['disable-background-networking'],
  ['disable-breakpad'],
  ['disable-crash-reporter'],
  ['disable-client-side-phishing-detection'],
  ['disable-component-update'],
  ['disable-domain-reliability'],
  ['disable-sync'],
  ['metrics-recording-only'],
  ['no-pings'],
  ['gaia-url', 'http://127.0.0.1:9'],
  // Without the second rule the browser tries ::1 first, where another user's program could wait for our cookie.
  ['host-resolver-rules', 'MAP update.googleapis.com ~NOTFOUND,MAP *.localhost 127.0.0.1'],
  // Nothing is fetched for a page to come: no policy holds for that.
  ['enable-features', 'NoStatePrefetchHoldback'],
  [
    'disable-features',
    [
      'Translate',
      'MediaRouter',
      'OptimizationHints',
      // Else windows share a process when there are many.
      'ProcessPerSiteUpToMainFrameThreshold',
      // Else the pages' scripts are compiled at every start, although the browser has kept what came of it the last time.
      'BackgroundResourceFetch',
      'NetworkTimeServiceQuerying',
      'AutofillServerCommunication',
    ].join(','),
  ],
];

/** One switch a name; lists given twice are joined. */
function commandLine(flags: readonly (readonly [string, string?])[]): string[] {
  const merged = new Map<string, string | undefined>();
  for (const [name, value] of flags) {
    const before = merged.get(name);
    const isList = name === 'disable-features' || name === 'enable-features' || name.endsWith('-rules');
    merged.set(name, isList && before && value ? `${before},${value}` : value);
  }
  return [...merged].map(([name, value]) => (value === undefined ? `--${name}` : `--${name}=${value}`));
}

/** Pages that were enlarged once open in their normal size. A damaged file, as after a power cut, begins anew. */
function forgetZoom(preferences: string): void {
  const text = readFileSync(preferences, 'utf8');
  try {
    const stored = JSON.parse(text) as { partition?: { per_host_zoom_levels?: object } };
    if (!stored.partition?.per_host_zoom_levels) return;
    delete stored.partition.per_host_zoom_levels;
    writeFileSync(preferences, JSON.stringify(stored));
  } catch {
    writeFileSync(preferences, JSON.stringify(PREFERENCES));
  }
}

async function isSoon(event: Promise<void>): Promise<boolean> {
  const patience = new AbortController();
  const late = delay(3000, false, { signal: patience.signal, ref: false }).catch(() => false);
  const isIt = await Promise.race([event.then(() => true), late]);
  patience.abort();
  return isIt;
}

function needBrowser(): string {
  const program = findBrowser();
  if (!program) throw new Error(browserAdvice());
  return program;
}

export interface BrowserOptions {
  /** Folder of the browser's own data. */
  profile: string;
  /** Folder that crashed pages write their dumps below. */
  crashes: string;
  /** Folder of the only extension that the browser may have. */
  extension: string;
  headless: boolean;
  debuggingPort?: number;
  switches?: readonly (readonly [string, string?])[];
}

/** The browser's process. It ends when the controller does, however that ends: its pipe breaks. */
export class Browser {
  readonly devtools: DevTools;
  /** Settles when the process has ended; never fails. */
  readonly ended: Promise<void>;
  /** Settles when its helpers have ended, too, which outlive it for a moment. They have its output. */
  readonly #left: Promise<void>;
  readonly #process: ChildProcess;
  readonly #program = needBrowser();
  #isEnded = false;
  #lastWords = '';

  constructor(private readonly options: BrowserOptions) {
    const preferences = join(options.profile, 'Default', 'Preferences');
    if (existsSync(preferences)) forgetZoom(preferences);
    else {
      mkdirSync(join(options.profile, 'Default'), { recursive: true });
      writeFileSync(preferences, JSON.stringify(PREFERENCES));
    }
    mkdirSync(options.crashes, { recursive: true });
    mkdirSync(options.extension, { recursive: true });
    writeFileSync(join(options.extension, 'manifest.json'), JSON.stringify(EXTENSION));
    const flags: (readonly [string, string?])[] = [...FLAGS, ['no-startup-window'], ['remote-debugging-pipe']];
    flags.push(['disable-extensions-except', options.extension], ['enable-unsafe-extension-debugging']);
    // Without a screen the browser takes a very small one.
    if (options.headless) flags.push(['headless', 'new'], ['mute-audio'], ['screen-info', '{1920x1080}']);
    // On Wayland a page can neither remove its window's frame nor move it; its X11 can.
    else if (hasX11()) flags.push(['ozone-platform', 'x11']);
    if (options.debuggingPort !== undefined) flags.push(['remote-debugging-port', String(options.debuggingPort)]);
    markUsed(options.profile);
    this.#process = spawn(
      this.#program,
      [...this.#profileFlags(), ...commandLine([...flags, ...(options.switches ?? [])])],
      // A group of its own: Ctrl+C in a terminal is for the controller, which then ends the browser.
      { stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'], detached: process.platform !== 'win32', env: this.#environment() },
    );
    this.#process.stderr?.on('data', (text: Buffer) => {
      this.#lastWords = (this.#lastWords + text.toString()).slice(-2000);
    });
    const [, , , output, input] = this.#process.stdio;
    this.devtools = new DevTools(output as Duplex, input as Duplex);
    this.#left = new Promise((resolve) => {
      this.#process.once('close', () => resolve());
    });
    this.ended = new Promise((resolve) => {
      const end = (reason: string) => {
        this.#isEnded = true;
        markUnused(options.profile);
        this.devtools.end(reason);
        resolve();
      };
      this.#process.once('error', (error) => end(`the browser can't be started: ${error.message}`));
      this.#process.once('exit', (code, signal) => end(`the browser has ended (${signal ?? code}) ${this.#lastWords.trim()}`));
    });
  }

  /** Why no window opens any more. */
  get epitaph(): string {
    // The browser's own words for a display that nobody serves.
    return this.#lastWords.includes('The platform failed to initialize')
      ? `nobody answers at the display "${process.env.DISPLAY ?? process.env.WAYLAND_DISPLAY}". Without DISPLAY, or with --headless, no windows show.`
      : `The browser has ended. ${this.#lastWords}`.trim();
  }

  get isEnded(): boolean {
    return this.#isEnded;
  }

  /** Opens a window without tabs and address bar, by a second process that hands the address over and ends. */
  async openAppWindow(address: string): Promise<void> {
    await this.#isReachable();
    const messenger = spawn(this.#program, [...this.#profileFlags(), '--test-type', `--app=${address}`], {
      stdio: 'ignore',
      env: this.#environment(),
    });
    // It would become the browser itself.
    void this.ended.then(() => messenger.kill());
    await new Promise<void>((resolve, reject) => {
      messenger.once('error', reject);
      messenger.once('exit', (code) => (code ? reject(new Error(`The browser opens no window (${code}).`)) : resolve()));
    });
  }

  /** Ends the browser without asking its pages. Afterwards nobody writes to the user data any more. */
  async quit(): Promise<void> {
    if (!this.#isEnded) {
      this.devtools.browser.post('Browser.close');
      if (!(await isSoon(this.ended))) this.#kill();
    }
    await isSoon(this.#left);
  }

  #kill(): void {
    const { pid } = this.#process;
    if (pid === undefined) return;
    try {
      process.kill(process.platform === 'win32' ? pid : -pid, 'SIGKILL');
    } catch {
      // It has ended meanwhile.
    }
  }

  #environment(): NodeJS.ProcessEnv {
    // The browser finds the system's time zone by itself. Where the path of its file is named, it takes UTC.
    const TZ = /^:?\/etc\/localtime$/.test(process.env.TZ ?? '') ? undefined : process.env.TZ;
    // Its own texts are seldom seen, but in another language the screen isn't called `TAKEN`.
    return { ...process.env, TZ, LANGUAGE: 'en', BREAKPAD_DUMP_LOCATION: this.options.crashes };
  }

  #profileFlags(): string[] {
    const flags = [`--user-data-dir=${this.options.profile}`];
    // The browser refuses to run as root otherwise.
    if (process.getuid?.() === 0) flags.push('--no-sandbox');
    // From an administrator's terminal it would start itself anew as the ordinary user, without our pipe.
    if (process.platform === 'win32') flags.push('--do-not-de-elevate', '--edge-skip-compat-layer-relaunch');
    return flags;
  }

  /**
   * A second process would become the browser itself if the first didn't hold
   * the profile yet. The first one takes it long before it answers, and keeps
   * what it is asked meanwhile; where that can't be seen, its first answer tells.
   */
  async #isReachable(): Promise<void> {
    const answered = this.devtools.browser.send('Browser.getVersion').then(() => true);
    // Told by the second process, if that goes first.
    answered.catch(() => {});
    const lock = join(this.options.profile, 'SingletonLock');
    const isHeld = () => {
      try {
        return readlinkSync(lock).endsWith(`-${this.#process.pid}`) && existsSync(join(this.options.profile, 'SingletonSocket'));
      } catch {
        return false;
      }
    };
    while (!isHeld()) {
      if (await Promise.race([answered, delay(5, false)])) return;
    }
  }
}
