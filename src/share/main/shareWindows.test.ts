import { expect, test, vi } from 'vitest';
import type { ShareBar } from '@/common/offers/share';
import type { AppWindow, Runtime } from '@/platform/runtime/main';
import { ShareWindows } from './shareWindows';

const PLACE = { x: 0, y: 0, width: 580, height: 76 };
const lookOf = (title: string): ShareBar => ({ title, buttons: [], stop: { name: 'stop', label: 'Stop' }, mirror: false });

/** A runtime whose windows come, or don't, when the test says so. */
function desktop() {
  const window = { destroy: vi.fn(), page: { window: {}, send: vi.fn() }, once: vi.fn(), on: vi.fn() };
  window.page.window = window;
  const answers: { resolve(window: AppWindow): void; reject(error: Error): void }[] = [];
  const openWindow = vi.fn<Runtime['openWindow']>(() => new Promise((resolve, reject) => answers.push({ resolve, reject })));
  const appWindow = window as unknown as AppWindow;
  return { window, appWindow, answers, openWindow, shared: new ShareWindows({ openWindow } as unknown as Runtime) };
}

test('a window opens once, and shows the latest that was said while it opened', async () => {
  const { window, appWindow, answers, openWindow, shared } = desktop();
  shared.show('bar', PLACE, lookOf('first'));
  shared.show('bar', PLACE, lookOf('second'));
  expect(openWindow).toHaveBeenCalledOnce();
  expect(await openWindow.mock.calls[0]![0].handOver!()).toMatchObject({ look: { title: 'second' } });
  answers[0]!.resolve(appWindow);
  await vi.waitFor(() => expect(shared.owns(appWindow)).toBe(true));
  shared.show('bar', PLACE, lookOf('third'));
  expect(window.page.send.mock.lastCall![1]).toMatchObject({ title: 'third' });
});

test('one that is closed while it opens goes as soon as it is there; one that fails can be opened again', async () => {
  const { window, appWindow, answers, openWindow, shared } = desktop();
  shared.show('bar', PLACE, lookOf('first'));
  shared.hide();
  answers[0]!.resolve(appWindow);
  await vi.waitFor(() => expect(window.destroy).toHaveBeenCalledOnce());

  shared.show('bar', PLACE, lookOf('second'));
  answers[1]!.reject(new Error('The browser opens no window.'));
  await vi.waitFor(() => {
    shared.show('bar', PLACE, lookOf('third'));
    expect(openWindow).toHaveBeenCalledTimes(3);
  });
});
