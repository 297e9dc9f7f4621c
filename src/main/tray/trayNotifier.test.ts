import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { AppWindow, Tray } from '@/platform/runtime/main';
import { TrayNotifierService } from './trayNotifier';

const icon = Buffer.from('icon');
let pages: string;
beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'setTimeout', 'clearTimeout'] });
  pages = await mkdtemp(join(tmpdir(), 'orvane-tray-'));
  await mkdir(join(pages, 'static/img'), { recursive: true });
  await writeFile(join(pages, 'static/img/lena.png'), 'lena');
  await writeFile(join(pages, 'secret.png'), 'secret');
});
afterEach(async () => {
  vi.useRealTimers();
  await rm(pages, { recursive: true });
});

function desktop() {
  const opened: string[] = [];
  const flashes: boolean[] = [];
  const balloons: string[] = [];
  let click = () => undefined as void;
  const tray = {
    picture: icon as Buffer | null,
    on: (_event: string, listener: () => void) => void (click = listener),
    showBalloon: ({ text }: { text: string }) => balloons.push(text),
    hideBalloon: () => balloons.splice(0),
  };
  const window = { flash: (on: boolean) => flashes.push(on), page: { send: (_channel: unknown, path: string) => opened.push(path) } };
  const notifier = new TrayNotifierService({
    tray: tray as unknown as Tray,
    icon,
    pages,
    showMainWindow: () => opened.push('window'),
  });
  const notify = (path: string, picture = './static/img/lena.png') =>
    notifier.createMessage({ type: 'im', icon: picture, title: 'Lena', content: 'Hi', path, window: window as unknown as AppWindow });
  /** What the icon shows over the next blinks. */
  const watch = (blinks: number) =>
    Array.from({ length: blinks }, () => {
      const shown = tray.picture?.toString() ?? '';
      vi.advanceTimersByTime(500);
      return shown;
    });
  return { tray, notifier, notify, watch, balloons, opened, flashes, click: () => click() };
}

it('blinks with the newest notice until a click, which opens its chat once', () => {
  const { notify, watch, click, opened, flashes } = desktop();
  notify('/im/1');
  expect(watch(3)).toEqual(['lena', '', 'lena']);
  notify('/im/2', `data:image/png;base64,${Buffer.from('omar').toString('base64')}`);
  expect(watch(3)).toEqual(['omar', '', 'omar']);

  click();
  expect(watch(2)).toEqual(['icon', 'icon']);
  click();
  expect(opened).toEqual(['window', '/im/2', 'window']);

  vi.advanceTimersByTime(5000);
  expect(flashes).toEqual([true, true, false]);
});

it.each([
  ['the chat is read', '/im/1', [], ['window']],
  ['another chat is read, and still opens its own', '/im/2', ['Hi'], ['window', '/im/1']],
])('is quiet again when %s', (_case, read, told, expected) => {
  const { notifier, notify, watch, click, balloons, opened } = desktop();
  notify('/im/1');
  notifier.chatRead(read);
  expect(watch(2)).toEqual(['icon', 'icon']);
  expect(balloons).toEqual(told);
  click();
  expect(opened).toEqual(expected);
});

it.each(['https://pictures.example/lena.png', './static/img/none.png', './static/../secret.png'])(
  'shows its own icon in place of %s',
  (picture) => {
    const { notify, watch } = desktop();
    notify('/im/1', picture);
    expect(watch(2)).toEqual(['icon', '']);
  },
);
