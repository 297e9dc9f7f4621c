import { createHash } from 'node:crypto';
import { join } from 'node:path';
import { HomeCountryUtils } from '@/common/homeCountry';
import { getDeviceId } from '@/framework/common/device';
import { runFacts } from '@/framework/common/runFacts';
import { WINDOW_KIND } from '@/framework/common/windows';
import { stateStore } from '@/framework/main';
import type { Application } from '@/main/application';
import { i18n } from '@/langs';
import type { AppWindow, Dispose } from '@/platform/runtime/main';
import { TOOLLET_NOTICE } from '../../common/messages';
import type {
  ToolletDescriptor,
  ToolletNotice,
  ToolletPreference,
  ToolletWindowLanguage,
  ToolletWindowStart,
} from '../../common/toollets';
import type { ToolletPackages } from './packages';
import { positionOn, sizeOn } from './windowPlace';

/** Folder of the pages that hold a tool, and where its own files are below its host. */
const HOST_PAGES = 'static/toollet/tool';
const FILES = 'package';

/** Of tools that don't name another one. */
const SIZE = { width: 400, height: 300 };

/** Milliseconds in which a tool has to hear of the close button; one that is too busy for that is closed unasked. */
const PATIENCE = 3000;

/** A desktop computer. */
const DEVICE_TYPE = 2;

/** One open tool and its window. */
export class Toollet {
  #window?: AppWindow;
  /** Ends what the tool holds: its download, its files' place on the page server. */
  readonly #end = new AbortController();
  readonly #host: string;
  /** As the tool's server writes it. */
  readonly #size: unknown;
  readonly #hasMenu: boolean;
  /** Its page decides what the window's close button does. */
  #asksPage = false;
  #unheard?: ReturnType<typeof setTimeout>;

  /** Fails when the tool's preference is no JSON. */
  constructor(
    readonly descriptor: ToolletDescriptor,
    private readonly app: Application,
  ) {
    const { size, menu } = (JSON.parse(descriptor.preference) as ToolletPreference).pc?.window ?? {};
    this.#size = size;
    this.#hasMenu = menu?.show ?? false;
    // A host of its own keeps its storage and its process apart from those of other tools.
    this.#host = `toollet-${createHash('sha256').update(descriptor.id).digest('hex').slice(0, 16)}.localhost`;
  }

  /** Opens the window on its opener's screen, then fetches the tool and lets it start. Fails when it can't be had. */
  async open(packages: ToolletPackages, opener: AppWindow, closed: () => void): Promise<void> {
    const { runtime } = this.app;
    const { id: toolId, name: title } = this.descriptor;
    const { signal } = this.#end;
    this.#mount('/', join(runtime.pages, HOST_PAGES));
    const origin = runtime.server.originOf(this.#host);
    const screen = await opener.findScreen();
    const window = await runtime.openWindow({
      kind: WINDOW_KIND.TOOLLET,
      path: 'static/toollet/window.html',
      title,
      ...SIZE,
      ...sizeOn(screen, this.#size),
      resizable: false,
      frame: this.#hasMenu,
      handOver: () => ({ origin, title, language: windowLanguage() }) satisfies ToolletWindowStart,
    });
    this.#window = window;
    window.once('closed', () => {
      this.#end.abort();
      closed();
    });
    if (signal.aborted) return window.destroy();
    window.on('crashed', () => window.destroy());
    window.on('close', (event) => {
      if (!this.#asksPage) return;
      event.preventDefault();
      this.tell('close');
      this.#unheard ??= setTimeout(() => window.destroy(), PATIENCE);
    });

    const [folder, deviceId] = await Promise.all([packages.prepare(this.descriptor, signal), getDeviceId()]);
    signal.throwIfAborted();
    this.#mount(`/${FILES}/`, folder);
    this.#asksPage = this.#hasMenu;
    window.focus();
    this.tell('ready', { toolId, menu: { show: this.#hasMenu } }, {
      deviceType: DEVICE_TYPE,
      deviceId,
      countryCode: HomeCountryUtils.getHomeCountry(),
      appVersion: runFacts.appVersion,
      locale: i18n.locale,
      rootPath: `${origin}/${FILES}`,
    });
    this.tell('students', stateStore().getItem('classroom.studentsLength') ?? 0);
  }

  get ended(): AbortSignal {
    return this.#end.signal;
  }

  owns(window: AppWindow): boolean {
    return window === this.#window;
  }

  tell(...notice: ToolletNotice): void {
    this.#window?.page.send(TOOLLET_NOTICE, notice);
  }

  speak(): void {
    this.tell('language', i18n.locale, windowLanguage());
  }

  /** It has heard of the close button, and decides. */
  heardOfClosing(): void {
    clearTimeout(this.#unheard);
    this.#unheard = undefined;
  }

  focus(): void {
    this.#window?.focus();
  }

  async place({ position, size }: { position?: unknown; size?: unknown }): Promise<void> {
    const window = this.#window;
    if (!window) return;
    const screen = await window.findScreen();
    const content = sizeOn(screen, size);
    const { width, height } = content;
    window.limitSize({ minWidth: width, minHeight: height, maxWidth: width, maxHeight: height });
    window.setBounds({ ...content, ...positionOn(screen, position, { ...window.getBounds(), ...content }) });
  }

  destroy(): void {
    this.#end.abort();
    this.#window?.destroy();
  }

  #mount(prefix: string, folder: string): void {
    const unmount: Dispose = this.app.runtime.server.mount(this.#host, prefix, folder);
    this.#end.signal.addEventListener('abort', unmount);
  }
}

const windowLanguage = (): ToolletWindowLanguage => ({
  dir: i18n.isMirrorLanguage() ? 'rtl' : 'ltr',
  ok: i18n.t('OV_Confirm'),
  cancel: i18n.t('OV_Protocol_Cancel'),
});
