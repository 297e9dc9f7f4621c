import type { DefinedInterface, MessageBus, Variant } from 'dbus-native';
import { Events } from '../common/events';
import type { Balloon, Dispose, RuntimeLog, Tray, TrayEvents, TrayItem, TrayOptions } from './types';

/** Width, height and the pixels, row by row, each as alpha, red, green and blue. */
export type Pixmap = [width: number, height: number, pixels: Buffer];

export interface TrayHost {
  /** The picture's pixels at the given size; nothing if it can't be read. */
  readPicture(picture: Buffer, size: number): Promise<Pixmap | undefined>;
  log: RuntimeLog;
}

const WATCHER = 'org.kde.StatusNotifierWatcher';
const ITEM = 'org.kde.StatusNotifierItem';
const ITEM_PATH = '/StatusNotifierItem';
const MENU_PATH = '/MenuBar';
const NOTIFICATIONS = 'org.freedesktop.Notifications';

const SIZE = 48;
const EMPTY: Pixmap = [1, 1, Buffer.alloc(4)];

/** The tray of Linux desktops: an item that the desktop's panel finds on the session bus and draws itself. */
export class SessionTray implements Tray {
  readonly #events: Events<TrayEvents>;
  readonly #pixmaps = new WeakMap<Buffer, Promise<Pixmap | undefined>>();
  #bus: MessageBus | undefined;
  #item: DefinedInterface | undefined;
  #menuInterface: DefinedInterface | undefined;
  #picture: Buffer | null;
  #pixmap = EMPTY;
  #menu: readonly TrayItem[];
  #revision = 1;
  /** The desktop's number of the one that shows. */
  #balloon = 0;
  /** The one that is to show now, or none. */
  #wanted: Balloon | undefined;
  #balloons: Promise<unknown> = Promise.resolve();
  #isShown = false;
  #isDestroyed = false;

  constructor(
    private readonly options: TrayOptions,
    private readonly host: TrayHost,
  ) {
    this.#events = new Events((error) => host.log.error('event of the tray:', error));
    this.#picture = options.icon;
    this.#menu = options.menu ?? [];
  }

  get isShown(): boolean {
    return this.#isShown;
  }

  get picture(): Buffer | null {
    return this.#picture;
  }

  set picture(picture: Buffer | null) {
    this.#picture = picture;
    void this.#draw();
  }

  get menu(): readonly TrayItem[] {
    return this.#menu;
  }

  set menu(menu: readonly TrayItem[]) {
    this.#menu = menu;
    this.#menuInterface?.emit.LayoutUpdated?.(++this.#revision, 0);
  }

  on<E extends keyof TrayEvents>(event: E, listener: (...args: TrayEvents[E]) => void): Dispose {
    return this.#events.on(event, listener);
  }

  destroy(): void {
    this.#isDestroyed = true;
    this.#isShown = false;
    void this.#bus?.close();
    this.#bus = undefined;
  }

  /** Without a session bus, or a panel on it, the tray stays out of sight. */
  async open(): Promise<void> {
    const { createClient, defineInterface, Variant } = await import('dbus-native');
    const bus = createClient();
    bus.connection.on('error', (error) => this.host.log.warn('session bus:', error.message));
    bus.connection.on('close', () => {
      this.#isShown = false;
      this.#bus = undefined;
    });
    this.#item = defineInterface(this.#describeItem());
    this.#menuInterface = defineInterface(this.#describeMenu(Variant));
    await bus.export(ITEM_PATH, this.#item);
    await bus.export(MENU_PATH, this.#menuInterface);
    if (this.#isDestroyed) return void bus.close();
    this.#bus = bus;
    await this.#draw();

    const hear = async (sender: string, path: string, member: string, listener: (body: unknown[]) => void) => {
      bus.signals.on(bus.mangle(path, sender, member), listener);
      await bus.addMatch(`type='signal',interface='${sender}',member='${member}'`);
    };
    await hear('org.freedesktop.DBus', '/org/freedesktop/DBus', 'NameOwnerChanged', ([changed]) => {
      if (changed === WATCHER) void this.#register();
    });
    await hear(WATCHER, '/StatusNotifierWatcher', 'StatusNotifierHostRegistered', () => void this.#register());
    await hear(NOTIFICATIONS, '/org/freedesktop/Notifications', 'ActionInvoked', ([id]) => {
      if (id === this.#balloon) this.#events.emit('click');
    });
    await this.#register();
  }

  showBalloon(balloon: Balloon): void {
    this.#changeBalloon(balloon);
  }

  hideBalloon(): void {
    this.#changeBalloon();
  }

  /** One after the other, as the desktop tells the number of each only once it shows. What it was too slow for is left out. */
  #changeBalloon(next?: Balloon): void {
    this.#wanted = next;
    this.#balloons = this.#balloons
      .then(async () => {
        if (this.#wanted !== next) return;
        const shown = this.#balloon;
        this.#balloon = 0;
        // Some desktops show nothing of one that replaces another which has expired. The person may have closed it.
        if (shown) await this.#askForBalloon('CloseNotification', 'u', [shown]).catch(() => {});
        if (next) await this.#notify(next);
      })
      .catch((error: Error) => this.host.log.warn('balloon:', error.message));
  }

  async #notify({ title, text, picture }: Balloon): Promise<void> {
    if (!this.#bus) return;
    const { Variant } = await import('dbus-native');
    const [width, height, pixels] = await this.#read(picture);
    const image = [width, height, 4 * width, true, 8, 4, toRgba(pixels)];
    const hints = { 'image-data': new Variant('(iiibiiay)', image), 'desktop-entry': new Variant('s', 'orvane') };
    // The text may hold markup there; here it is only text. Some desktops take no click where its action has no name.
    const body = [this.options.title, 0, '', title, escapeMarkup(text), ['default', this.options.title], hints, -1];
    this.#balloon = (await this.#askForBalloon<number>('Notify', 'susssasa{sv}i', body)) ?? 0;
  }

  async #askForBalloon<T>(member: string, signature: string, body: unknown[]): Promise<T | undefined> {
    const path = '/org/freedesktop/Notifications';
    return this.#bus?.invoke<T>({ destination: NOTIFICATIONS, path, interface: NOTIFICATIONS, member, signature, body });
  }

  /** The panel's side may start later than the application, or again. */
  async #register(): Promise<void> {
    const bus = this.#bus;
    if (!bus) return;
    const call = <T>(from: string, member: string, signature: string, body: unknown[]) =>
      bus.invoke<T>({ destination: WATCHER, path: '/StatusNotifierWatcher', interface: from, member, signature, body });
    try {
      // By the bus's own name for it: GNOME's panel now and then draws nothing of what has chosen one.
      await call(WATCHER, 'RegisterStatusNotifierItem', 's', [bus.name]);
      // Without a host nobody draws what the watcher has registered.
      const hasHost = await call('org.freedesktop.DBus.Properties', 'Get', 'ss', [WATCHER, 'IsStatusNotifierHostRegistered']);
      this.#isShown = Boolean(hasHost) && !this.#isDestroyed;
    } catch {
      this.#isShown = false;
    }
  }

  async #draw(): Promise<void> {
    const picture = this.#picture;
    const pixmap = picture ? await this.#read(picture) : EMPTY;
    if (this.#picture !== picture) return;
    this.#pixmap = pixmap;
    if (this.#bus) this.#item?.emit.NewIcon?.();
  }

  async #read(picture: Buffer): Promise<Pixmap> {
    let pixmap = this.#pixmaps.get(picture);
    if (!pixmap) this.#pixmaps.set(picture, (pixmap = this.host.readPicture(picture, SIZE)));
    const { icon } = this.options;
    return (await pixmap) ?? (picture === icon ? EMPTY : this.#read(icon));
  }

  #describeItem() {
    const { title } = this.options;
    const fixed = (type: string, value: unknown) => ({ type, access: 'read' as const, value });
    const click = { in: { x: 'i', y: 'i' }, handler: () => this.#events.emit('click') };
    return {
      name: ITEM,
      methods: {
        Activate: click,
        SecondaryActivate: click,
        ContextMenu: { in: { x: 'i', y: 'i' }, handler: () => undefined },
        Scroll: { in: { delta: 'i', orientation: 's' }, handler: () => undefined },
      },
      properties: {
        Category: fixed('s', 'Communications'),
        Id: fixed('s', 'orvane'),
        Title: fixed('s', title),
        Status: fixed('s', 'Active'),
        IconName: fixed('s', ''),
        IconPixmap: { type: 'a(iiay)', access: 'read' as const, get: () => [this.#pixmap] },
        ToolTip: fixed('(sa(iiay)ss)', ['', [], title, '']),
        ItemIsMenu: fixed('b', false),
        Menu: fixed('o', MENU_PATH),
      },
      signals: { NewIcon: {} },
    };
  }

  /** Item 0 is the menu itself; its items follow by their place. */
  #describeMenu(TypedValue: typeof Variant) {
    const properties = (id: number) => {
      const label = this.#menu[id - 1]?.label;
      if (label === undefined) return { 'children-display': new TypedValue('s', 'submenu') };
      // A single underscore marks the letter that works as a key.
      return { label: new TypedValue('s', label.replaceAll('_', '__')) };
    };
    const ids = () => this.#menu.map((_item, index) => index + 1);
    const event = (id: number, name: string) => {
      if (name === 'clicked') this.#menu[id - 1]?.click();
    };
    return {
      name: 'com.canonical.dbusmenu',
      methods: {
        GetLayout: {
          in: { parentId: 'i', recursionDepth: 'i', propertyNames: 'as' },
          out: { revision: 'u', layout: '(ia{sv}av)' },
          handler: ({ parentId }: { parentId: number }) => ({
            revision: this.#revision,
            layout: [
              parentId,
              properties(parentId),
              parentId === 0 ? ids().map((id) => new TypedValue('(ia{sv}av)', [id, properties(id), []])) : [],
            ],
          }),
        },
        GetGroupProperties: {
          in: { ids: 'ai', propertyNames: 'as' },
          out: { properties: 'a(ia{sv})' },
          handler: ({ ids: wanted }: { ids: number[] }) =>
            (wanted.length > 0 ? wanted : [0, ...ids()]).map((id) => [id, properties(id)]),
        },
        Event: {
          in: { id: 'i', eventId: 's', data: 'v', timestamp: 'u' },
          handler: ({ id, eventId }: { id: number; eventId: string }) => event(id, eventId),
        },
        EventGroup: {
          in: { events: 'a(isvu)' },
          out: { idErrors: 'ai' },
          handler: ({ events }: { events: [id: number, eventId: string][] }) => {
            for (const [id, eventId] of events) event(id, eventId);
            return [];
          },
        },
        AboutToShow: { in: { id: 'i' }, out: { needUpdate: 'b' }, handler: () => false },
        AboutToShowGroup: {
          in: { ids: 'ai' },
          out: { updatesNeeded: 'ai', idErrors: 'ai' },
          handler: () => ({ updatesNeeded: [], idErrors: [] }),
        },
      },
      properties: {
        Version: { type: 'u', access: 'read' as const, value: 3 },
        Status: { type: 's', access: 'read' as const, value: 'normal' },
      },
      signals: { LayoutUpdated: { args: { revision: 'u', parent: 'i' } } },
    };
  }
}

function toRgba(argb: Buffer): Buffer {
  const rgba = Buffer.from(argb);
  for (let at = 0; at < argb.length; at += 4) rgba.writeUInt32BE(((argb.readUInt32BE(at) << 8) | argb[at]!) >>> 0, at);
  return rgba;
}

const escapeMarkup = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
