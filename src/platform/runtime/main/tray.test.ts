import { createBroker, createClient, defineInterface, type DBusBroker, type MessageBus } from 'dbus-native';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { SessionTray, type Pixmap } from './tray';

/** A desktop's panel on a bus of its own: it learns of trays, reads and clicks them. */
class Panel {
  readonly items: string[] = [];

  private constructor(private readonly bus: MessageBus) {}

  static async start(): Promise<Panel> {
    const panel = new Panel(createClient());
    const register = { in: { service: 's' }, handler: ({ service }: { service: string }) => void panel.items.push(service) };
    const watcher = defineInterface({
      name: 'org.kde.StatusNotifierWatcher',
      methods: { RegisterStatusNotifierItem: register },
      properties: { IsStatusNotifierHostRegistered: { type: 'b', access: 'read', value: true } },
    });
    await panel.bus.export('/StatusNotifierWatcher', watcher);
    await panel.bus.ownName(watcher.name);
    return panel;
  }

  /** The desktop's notification service; it numbers balloons from 7 on, and takes no click for an action without a name. */
  async showBalloons(isReady = Promise.resolve()) {
    const told: string[] = [];
    let count = 6;
    let isClickable = false;
    const notify = {
      in: { app: 's', replaces: 'u', icon: 's', title: 's', text: 's', actions: 'as', hints: 'a{sv}', time: 'i' },
      out: { id: 'u' },
      handler: async ({ text, actions }: { text: string; actions: string[] }) => {
        told.push(text);
        isClickable = Boolean(actions[1]);
        await isReady;
        return ++count;
      },
    };
    const close = { in: { id: 'u' }, handler: ({ id }: { id: number }) => void told.push(`closed ${id}`) };
    const service = defineInterface({
      name: 'org.freedesktop.Notifications',
      methods: { Notify: notify, CloseNotification: close },
      signals: { ActionInvoked: { args: { id: 'u', action: 's' } } },
    });
    await this.bus.export('/org/freedesktop/Notifications', service);
    await this.bus.ownName(service.name);
    return { told, click: (id: number) => isClickable && service.emit.ActionInvoked!(id, 'default') };
  }

  item = () => this.bus.proxy(this.items[0]!, '/StatusNotifierItem', { interface: 'org.kde.StatusNotifierItem' });
  menu = () => this.bus.proxy(this.items[0]!, '/MenuBar', { interface: 'com.canonical.dbusmenu' });
  close = () => this.bus.close();
}

let broker: DBusBroker;
const ends: (() => unknown)[] = [];
beforeEach(async () => {
  broker = createBroker();
  const address = await new Promise<string>((resolve) => broker.listen((_error, at) => resolve(at)));
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', address);
});
afterEach(async () => {
  for (const end of ends.splice(0)) await end();
  await new Promise<void>((resolve) => broker.close(resolve));
  vi.unstubAllEnvs();
});

const icon = Buffer.from('icon');
const pixmapOf = (colour: number): Pixmap => [1, 1, Buffer.alloc(4, colour)];

async function openTray() {
  const readPicture = async (picture: Buffer) => (picture.includes('unreadable') ? undefined : pixmapOf(picture[0]!));
  const log = { info: vi.fn(), warn: vi.fn(), error: vi.fn() };
  const tray = new SessionTray({ title: 'Orvane', icon }, { readPicture, log });
  ends.push(() => tray.destroy());
  await tray.open();
  return tray;
}

it('shows itself to a panel that starts later, with its picture and its clicks', async () => {
  const tray = await openTray();
  expect(tray.isShown).toBe(false);

  const panel = await Panel.start();
  ends.push(panel.close);
  await vi.waitFor(() => expect(tray.isShown).toBe(true));

  const item = await panel.item();
  const shown = async () => (await item.$props.IconPixmap) as Pixmap[];
  expect(await shown()).toEqual([pixmapOf(icon[0]!)]);
  const other = Buffer.from('other');
  for (const [picture, expected] of [
    [other, pixmapOf(other[0]!)],
    [null, pixmapOf(0)],
    [Buffer.from('unreadable'), pixmapOf(icon[0]!)],
  ] as const) {
    const changed = vi.fn();
    const hearing = await item.$watch('NewIcon', changed);
    tray.picture = picture;
    await vi.waitFor(() => expect(changed).toHaveBeenCalled());
    expect(await shown()).toEqual([expected]);
    await hearing.remove();
  }

  const click = vi.fn();
  tray.on('click', click);
  await item.Activate(0, 0);
  expect(click).toHaveBeenCalledOnce();

  await panel.close();
  await vi.waitFor(() => expect(tray.isShown).toBe(false));
});

it('has a menu that the panel draws', async () => {
  const panel = await Panel.start();
  ends.push(panel.close);
  const tray = await openTray();
  const [open, exit] = [vi.fn(), vi.fn()];
  tray.menu = [
    { label: 'Open_it', click: open },
    { label: 'Exit', click: exit },
  ];

  const menu = await panel.menu();
  const [, [, , items]] = (await menu.GetLayout(0, -1, [])) as [revision: number, root: [0, object, unknown[]]];
  expect(items).toEqual([
    [1, { label: 'Open__it' }, []],
    [2, { label: 'Exit' }, []],
  ]);
  await menu.Event(2, 'clicked', ['i', 0], 0);
  expect([open.mock.calls.length, exit.mock.calls.length]).toEqual([0, 1]);
});

it('tells in balloons, whose text is only text, and a click on the newest counts as one on the icon', async () => {
  const panel = await Panel.start();
  ends.push(panel.close);
  const balloons = await panel.showBalloons();
  const tray = await openTray();
  const click = vi.fn();
  tray.on('click', click);

  tray.showBalloon({ title: 'Omar', text: 'a < b & <b>c</b>', picture: icon });
  await vi.waitFor(() => expect(balloons.told).toEqual(['a &lt; b &amp; &lt;b&gt;c&lt;/b&gt;']));
  balloons.click(8);
  balloons.click(7);
  await vi.waitFor(() => expect(click).toHaveBeenCalled());
  expect(click).toHaveBeenCalledOnce();
});

it('shows one balloon at a time, and of those that a slow desktop has not come to only the newest', async () => {
  const panel = await Panel.start();
  ends.push(panel.close);
  let answer = () => {};
  const { told } = await panel.showBalloons(new Promise<void>((resolve) => (answer = resolve)));
  const tray = await openTray();
  const show = (text: string) => tray.showBalloon({ title: 'Omar', text, picture: icon });
  show('1');
  await vi.waitFor(() => expect(told).toEqual(['1']));
  show('2');
  show('3');
  answer();
  await vi.waitFor(() => expect(told).toEqual(['1', 'closed 7', '3']));
  tray.hideBalloon();
  await vi.waitFor(() => expect(told).toContain('closed 8'));
  // By now the number may be that of another program's.
  tray.hideBalloon();
  show('4');
  await vi.waitFor(() => expect(told).toEqual(['1', 'closed 7', '3', 'closed 8', '4']));
});
